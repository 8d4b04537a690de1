BEGIN;
CREATE TABLE TB_SCR_STRING ("DEFINE" TEXT, KOR TEXT, CHA TEXT, RUS TEXT, ENG TEXT);
INSERT INTO TB_SCR_STRING VALUES
 ('STR_NATION_1','대한민국','韩国','Корея','Korea'),
 ('STR_NATION_2','미국','美国','США','United States'),
 ('STR_NATION_3','중국','中国','Китай','China'),
 ('STR_INITIALIZE','초기화','初始化','Инициализация','Initialize'),
 ('STR_Harlune_Serial_Input','일련 번호를 입력하십시오','请输入序列号','Введите серийный номер','Enter the serial number'),
 ('STR_Confirm','확인','确认','Подтвердить','Confirm'),
 ('STR_Cancel','취소','取消','Отмена','Cancel');

CREATE TABLE TB_NOTE_DATA (
 "ID" INTEGER, "Order" INTEGER, CountryCode INTEGER, Currency TEXT, CountryName TEXT, "Index" INTEGER,
 Series TEXT, Revision TEXT, Denom TEXT,
 Len REAL, Wid REAL, Gap REAL, Thickness REAL, RecogTime REAL, RecogLevel REAL, PosY REAL);
INSERT INTO TB_NOTE_DATA VALUES
 (1,1,1,'KRW','STR_NATION_1',1,'1','0','1000',136,68,5,0.1,10,1,0),
 (2,2,1,'KRW','STR_NATION_1',2,'1','0','5000',142,68,5,0.1,10,1,0),
 (3,3,1,'KRW','STR_NATION_1',3,'1','0','10000',148,68,5,0.1,10,1,0),
 (4,4,2,'USD','STR_NATION_2',4,'1','0','20',156,66,5,0.1,10,1,0),
 (5,5,2,'USD','STR_NATION_2',5,'1','0','100',156,66,5,0.1,10,1,0),
 (6,6,2,'USD','STR_NATION_2',6,'2','1','100',156,66,5,0.1,10,1,0),
 (7,7,3,'CNY','STR_NATION_3',7,'1','0','100',155,77,5,0.1,10,1,0);
CREATE TABLE TB_NOTE_DATA_Fandor AS SELECT * FROM TB_NOTE_DATA WHERE Currency = 'KRW';
CREATE TABLE TB_NOTE_DATA_Plonix AS SELECT * FROM TB_NOTE_DATA WHERE Currency = 'USD';

CREATE TABLE TB_VALUE_CODE ("VALUE" TEXT, FORDER INTEGER,
 Sorvel TEXT, Kintra TEXT, Jespar TEXT, Marsk TEXT, Pelvo TEXT, Tazel TEXT, Quillo TEXT, Harlune TEXT,
 Melvic TEXT, Krellan TEXT, Obrix TEXT, Drosk TEXT, Trilsa TEXT, Zendar TEXT, Fandor TEXT, Plonix TEXT);
INSERT INTO TB_VALUE_CODE ("VALUE", FORDER, Marsk, Pelvo) VALUES
 ('Gate',2,'[G02]Rear gate','[G02]Rear gate'), ('Gate',1,'[G01]Front gate',NULL),
 ('모듈',1,'[M01]Intake','[M01]Intake'), ('모듈',2,'[M02]Escrow',NULL),
 ('모터',1,'[T01]Belt motor',NULL),
 ('국가',1,'[1]Korea',NULL), ('국가',2,'[2]United States',NULL),
 ('NoteIdx',1,'[4]USD 20',NULL), ('NoteIdx',2,'[5]USD 100',NULL),
 ('센서',1,'[S01]Door',NULL);

CREATE TABLE TB_BANK_CODE ("ID" INTEGER, "VALUE" TEXT);
INSERT INTO TB_BANK_CODE VALUES (1,'First bank'), (2,'Second bank');
CREATE TABLE TB_MECHASIM_IF_CODE (CMD TEXT, CMD_NM TEXT);
INSERT INTO TB_MECHASIM_IF_CODE VALUES ('0x1F','STR_INITIALIZE'), ('0x20','Feed one note');
COMMIT;
