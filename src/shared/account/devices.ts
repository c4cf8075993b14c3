/** The service's platform name for computers; phones use the name of their operating system. */
export const DESKTOP_PLATFORM = 'electron'

type Platform = string | null | undefined

export function deviceKind(platform: Platform): 'phone' | 'computer' | 'device' {
  if (platform === 'ios' || platform === 'android') return 'phone'
  return platform === DESKTOP_PLATFORM ? 'computer' : 'device'
}

/** Names a device that has no name of its own. */
export function deviceWord(platform: Platform): string {
  if (platform === 'ios') return 'iPhone'
  if (platform === 'android') return 'Android phone'
  return platform === DESKTOP_PLATFORM ? 'Computer' : 'Device'
}

/** A verification code in two groups of three, as both devices show it. */
export const spacedCode = (code: string): string => code.replace(/^(\d{3})(\d{3})$/, '$1 $2')
