#include "core/u_platform.h"

#include "base/files.h"
#include "base/text.h"
#include "engine/bundle.h"

std::string UPlatform::GetDownloadingURL(std::string_view path) const {
  const std::string file = "/" + LowerCase(path);
  for (const std::string& folder : {GetAssetPackPath(), GetGameResPackPath()}) {
    if (FileExists(folder + file)) return folder + file;
  }
  return builtIn_ + file;
}

int GetDeviceRank(const DeviceInfo& device) {
  const int score = (device.gpuSupportInstancing ? 150 : 100) + (device.gpuMem < 512 ? 50 : 100) +
                    (device.cpuCoreCount < 5 && device.cpuMem < 1025 ? 50 : 100);
  return score >= 280 ? 1 : 0;
}

std::string GetDeviceBasicInfo(const DeviceInfo& device) {
  return Format(
      "gpuName:{0}\ngpuMem:{1}\ngpuSupportIntancing:{2}\ngpuApi:{3}\ngpuDeviceVersion:{4}\ndeviceModel:{5}\n"
      "processorType:{6}\ncpuMem:{7}\ncpuFrequency:{8}\ncpuCoreCount:{9}\n",
      device.gpuName, device.gpuMem, device.gpuSupportInstancing ? "True" : "False", device.gpuApi,
      device.gpuDeviceVersion, device.deviceModel, device.processorType, device.cpuMem, device.cpuFrequency,
      device.cpuCoreCount);
}
