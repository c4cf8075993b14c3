import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { lines, practice } from '#shared/ipcChannels/practice.ts'
import { textOf } from '#shared/read.ts'

const service = async () => (await import('./practiceSettingsService.ts')).practiceSettings
const businessInfo = async () => (await import('./practiceSettingsService.ts')).businessInfo

type BusinessInfo = Pick<typeof lines, 'getBusinessInfo' | 'saveBusinessInfo'>

export const practiceSettingHandlers: HandlersOf<{ practice: typeof practice; lines: BusinessInfo }> = {
  PRACTICE_SET_TIMEZONE: async ({ timezone }) => (await service()).setTimezone(textOf(timezone)),
  PRACTICE_SET_SLUG: async ({ slug }) => (await service()).setSlug(textOf(slug)),
  PRACTICE_LOGO_UPLOAD: async ({ mime, dataB64 }) =>
    (await service()).uploadLogo({ mime: textOf(mime), dataB64: textOf(dataB64) }),
  PRACTICE_LOGO_REMOVE: async () => (await service()).removeLogo(),

  LINES_GET_BUSINESS_INFO: async () => (await businessInfo()).getBusinessInfo(),
  LINES_SAVE_BUSINESS_INFO: async (info) => (await businessInfo()).saveBusinessInfo(info),
}
