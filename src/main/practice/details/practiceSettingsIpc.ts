/*
 * Connects the IPC channels for the time zone, form link, logo and business details to their
 * services. Input is checked first, and the service module is imported when a handler runs.
 */
import { checked, pictureFile, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lines, practice } from '#shared/ipcChannels/practice.ts'
import type { BusinessDetails } from '#shared/practice/businessDetails.ts'

/**
 * Both getters import the same module, so whichever runs first loads both services.
 */
const service = async () => (await import('./practiceSettingsService.ts')).practiceSettings
const businessInfo = async () => (await import('./practiceSettingsService.ts')).businessInfo

/**
 * Other channels of lines are handled elsewhere, so the type is narrowed to the two served here.
 */
type BusinessInfo = Pick<typeof lines, 'getBusinessInfo' | 'saveBusinessInfo'>

export const practiceSettingHandlers: HandlersOf<{ practice: typeof practice; lines: BusinessInfo }> = {
  PRACTICE_SET_TIMEZONE: checked(strings('timezone'), async ({ timezone }) => (await service()).setTimezone(timezone)),
  PRACTICE_SET_SLUG: checked(strings('slug'), async ({ slug }) => (await service()).setSlug(slug)),
  PRACTICE_LOGO_UPLOAD: checked(pictureFile, async (file) => (await service()).uploadLogo(file)),
  PRACTICE_LOGO_REMOVE: async () => (await service()).removeLogo(),

  // The answer can hold an error in its body, which is passed on as it is.
  LINES_GET_BUSINESS_INFO: async () => (await businessInfo()).getBusinessInfo(),
  LINES_SAVE_BUSINESS_INFO: checked(recordOfType<Partial<BusinessDetails>>(), async (changes) =>
    (await businessInfo()).saveBusinessInfo(changes),
  ),
}
