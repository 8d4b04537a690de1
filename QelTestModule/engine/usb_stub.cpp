// For tests: a transport library that lacks QelUSB_Read_Ex.
extern "C" {
#define STUB __attribute__((visibility("default")))
STUB int QelUSB_Init() { return 0; }
STUB int QelUSB_Final() { return 0; }
STUB int QelUSB_Attach() { return 0; }
STUB int QelUSB_Detach() { return 0; }
STUB int QelUSB_SetOption() { return 0; }
STUB int QelUSB_Write_Ctrl_Ex() { return 0; }
STUB int QelUSB_Write_Bulk_Ex() { return 0; }
}
