import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { practice } from '#shared/ipcChannels/practice.ts'
import { textOf } from '#shared/read.ts'

const service = async () => (await import('./practiceSettingsService.ts')).practiceSettings

export const practiceSettingHandlers: HandlersOf<typeof practice> = {
  PRACTICE_SET_TIMEZONE: async ({ timezone }) => (await service()).setTimezone(textOf(timezone)),
  PRACTICE_SET_SLUG: async ({ slug }) => (await service()).setSlug(textOf(slug)),
  PRACTICE_LOGO_UPLOAD: async ({ mime, dataB64 }) =>
    (await service()).uploadLogo({ mime: textOf(mime), dataB64: textOf(dataB64) }),
  PRACTICE_LOGO_REMOVE: async () => (await service()).removeLogo(),
}
