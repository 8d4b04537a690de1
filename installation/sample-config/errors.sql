CREATE TABLE ErrorCode (Unit TEXT, Model TEXT, ErrorCode TEXT, ErrorCodeEx TEXT, ErrorPartIndex TEXT,
 Description TEXT, "Action" TEXT, ActionMovie TEXT);
INSERT INTO ErrorCode VALUES
 ('REC','Marsk','5K00120','K0012','E001','The shutter does not open','Check the shutter',''),
 ('REC','Marsk','5J01100','J0110','E002','A note is jammed at the intake','Remove the note',''),
 ('REC','Marsk','5X00X12','','E003','A sensor is dirty','Clean the sensors','');
