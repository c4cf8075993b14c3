const COPY_SENSITIVE_CLEAR_MS = 120_000

interface CopySensitiveDeps {
  clipboard: { read: () => Promise<string>; write: (text: string) => Promise<void> }
  /** Calls back later without keeping the process alive. Returns a function that cancels. */
  later: (ms: number, run: () => void) => () => void
}

/** Copies, and clears the clipboard again unless something else was copied meanwhile. */
export function createCopySensitive({ clipboard, later }: CopySensitiveDeps) {
  let pending: { text: string; cancel: () => void } | null = null

  async function clear(): Promise<void> {
    if (!pending) return
    const { text, cancel } = pending
    pending = null
    cancel()
    if ((await clipboard.read()) === text) await clipboard.write('')
  }

  async function copy(text: string): Promise<void> {
    // If this fails, the clipboard still holds the earlier text, whose clearing must go on.
    await clipboard.write(text)
    pending?.cancel()
    pending = { text, cancel: later(COPY_SENSITIVE_CLEAR_MS, () => void clear().catch(() => {})) }
  }

  return { copy, clear }
}
