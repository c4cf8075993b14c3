/** What can be wrong with this computer, as opposed to the service. Most serious first. */
export const COMPUTER_TROUBLES = [
  'disk_full',
  'database_readonly',
  'keychain_locked',
  'key_missing',
  'database_damaged',
  'clock_wrong',
  'database_replaced',
] as const

export type ComputerTrouble = (typeof COMPUTER_TROUBLES)[number]
