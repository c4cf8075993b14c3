const COPY_SENSITIVE_CLEAR_MS = 120_000

interface CopySensitiveDeps {
  clipboard: { read: () => Promise<string>; write: (text: string) => Promise<void> }
  /** Calls back later without keeping the process alive. Returns a function that cancels. */
  later: (ms: number, run: () => void) => () => void
}

/** Copies, and clears the clipboard again unless something else was copied meanwhile. */
export function createCopySensitive({ clipboard, later }: CopySensitiveDeps) {
  let cancel: (() => void) | null = null

  async function clearUnlessReplaced(text: string): Promise<void> {
    cancel = null
    if ((await clipboard.read()) === text) await clipboard.write('')
  }

  return async (text: string): Promise<void> => {
    // If this fails, the clipboard still holds the earlier text, whose clearing must go on.
    await clipboard.write(text)
    cancel?.()
    cancel = later(COPY_SENSITIVE_CLEAR_MS, () => void clearUnlessReplaced(text).catch(() => {}))
  }
}
