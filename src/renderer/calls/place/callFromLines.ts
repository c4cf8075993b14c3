import type { CallFromLine } from '#shared/lines/lines.ts'

const LAST_CALL_LINE_KEY = 'kivo:last_call_line'

function lastCallLineId(): string | null {
  try {
    return localStorage.getItem(LAST_CALL_LINE_KEY)
  } catch {
    return null
  }
}

export function rememberCallLine(lineId: string): void {
  try {
    localStorage.setItem(LAST_CALL_LINE_KEY, lineId)
  } catch {
    // The next call then starts from the oldest line.
  }
}

/** The lines that this person may call from, oldest first. Never rejects. */
export const loadCallFromLines = ({ emergency = false } = {}): Promise<CallFromLine[]> =>
  window.kivo.lines.callFrom(emergency ? { emergency } : undefined).catch(() => [])

/** The given line, else the one last called from, else the oldest; but only ever one of `eligible`. */
export function dialerDefaultLine(
  eligible: readonly CallFromLine[],
  sourceLineId?: string | null,
): CallFromLine | null {
  const find = (lineId: string | null | undefined) => eligible.find(({ id }) => id === lineId)
  return find(sourceLineId) ?? find(lastCallLineId()) ?? eligible[0] ?? null
}
