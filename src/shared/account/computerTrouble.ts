/** What can be wrong with this computer, as opposed to the service. Most serious first. */
export const COMPUTER_TROUBLES = [
  'disk_full',
  'database_readonly',
  'keychain_locked',
  'key_missing',
  'database_damaged',
  'database_newer',
  'clock_wrong',
  'texts_lost',
  'database_replaced',
] as const

export type ComputerTrouble = (typeof COMPUTER_TROUBLES)[number]

/** What the person is only told of: it holds nothing up any more. */
export const isOver = (trouble: ComputerTrouble): boolean => trouble === 'texts_lost' || trouble === 'database_replaced'
