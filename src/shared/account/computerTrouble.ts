/** What can be wrong with this computer, as opposed to the service. Most serious first. */
export const COMPUTER_TROUBLES = [
  'disk_full',
  'database_readonly',
  'keychain_locked',
  'key_missing',
  'database_damaged',
  'database_newer',
  'clock_wrong',
  'device_key_missing',
  'texts_lost',
  'database_replaced',
] as const

export type ComputerTrouble = (typeof COMPUTER_TROUBLES)[number]

const KEEPS_NOTHING_UP: ComputerTrouble[] = ['device_key_missing', 'texts_lost', 'database_replaced']

/** What can't be the reason that Kivo doesn't start. */
export const keepsNothingUp = (trouble: ComputerTrouble): boolean => KEEPS_NOTHING_UP.includes(trouble)
