// The table of what a Zendar's sensors saw of each note that it paid out: one file a day, one row a note.
#pragma once

#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_records.h"
#include "platform/local_time.h"

// Adds the notes of one payout, up to the first empty one, in a single write. False: the disk refused, and the toolkit
// log says so.
bool appendRawData(const Zendar_DISPENSE_RAW_DATA& data, const LocalTime& time);
