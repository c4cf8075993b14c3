/** Call diagnostics, logged by the main process. Never pass a phone number, a token or a keypad key. */
export function trace(event: string, fields: Record<string, unknown> = {}): void {
  try {
    window.kivo.callManager.logWebrtcEvent(event, fields)
  } catch {
    // A call must not fail because its log line did.
  }
}
