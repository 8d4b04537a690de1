// For tests of the recycler: the settings of an installation with a simulated Marsk.
#pragma once

// With 40 note codes in a list the notes of a cassette follow from its switches, with 128 from the settings.
// Cassettes A to E hold 100, 50, 20, 10 and 5 USD.
void writeMarskSettings(int codes);
