export interface KeypadKey {
  digit: string
  letters: string
  /** The key's DTMF pair (ITU-T Q.23), in Hz. */
  tones: readonly [row: number, column: number]
}

/** Three keys to a row. */
export const DTMF_KEYPAD: readonly KeypadKey[] = [
  { digit: '1', letters: '', tones: [697, 1209] },
  { digit: '2', letters: 'ABC', tones: [697, 1336] },
  { digit: '3', letters: 'DEF', tones: [697, 1477] },
  { digit: '4', letters: 'GHI', tones: [770, 1209] },
  { digit: '5', letters: 'JKL', tones: [770, 1336] },
  { digit: '6', letters: 'MNO', tones: [770, 1477] },
  { digit: '7', letters: 'PQRS', tones: [852, 1209] },
  { digit: '8', letters: 'TUV', tones: [852, 1336] },
  { digit: '9', letters: 'WXYZ', tones: [852, 1477] },
  { digit: '*', letters: '', tones: [941, 1209] },
  { digit: '0', letters: '+', tones: [941, 1336] },
  { digit: '#', letters: '', tones: [941, 1477] },
]

export const isDtmfDigit = (value: unknown): value is string => DTMF_KEYPAD.some(({ digit }) => digit === value)
