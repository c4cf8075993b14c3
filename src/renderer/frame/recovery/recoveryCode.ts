const LENGTH = 16

const charactersOf = (text: string): string => text.replace(/[^a-z0-9]/gi, '')

/** What was typed, as a code: groups of four in upper case. */
export const formatCodeInput = (raw: string): string =>
  charactersOf(raw)
    .toUpperCase()
    .slice(0, LENGTH)
    .replace(/(.{4})(?=.)/g, '$1-')

export const codeComplete = (value: string): boolean => charactersOf(value).length === LENGTH

/** For a screen reader, which would take the code for a word. */
export const spelled = (code: string): string => code.split('').join(' ')
