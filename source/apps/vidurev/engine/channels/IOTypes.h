#pragma once

namespace DMixer
{
/** What a channel is physically, the value of "kPropIOType". */
enum IOType : int
{
    kIOMic = 0,
    kIOLine = 1,
    kIODigital = 2, ///< AES/EBU or S/PDIF
    kIOAdat = 3,
    kIOHeadphone = 4,
    kIOCue = 5,
    kIOMonitor = 6,
    kIOVirtual = 7,
    kIOMadi = 8,
    kIOMicLineHiZ = 9, ///< driver routes only, like the next two
    kIOAux = 10,
    kIOAesEbu = 11,
    kIOUnassigned = 12,
    kIOTalkbackMic = 13,
    kIOMonitorRight = 14, ///< right monitor channel while monitoring in surround
    kIODisk = 15          ///< low-latency disk channel of the driver routes
};
} // namespace DMixer
