/*
 * Gives the card's scripts typed access to the global kivoCallWindow, which must exist before they
 * run.
 */
import type { CallWindowUpdate } from '#main/calls/card/page/cardState.ts'

declare const kivoCallWindow: {
  send: (action: string, argument?: string | number) => void
  onUpdate: (listener: (event: null, update: CallWindowUpdate) => void) => void
}

export const { send, onUpdate } = kivoCallWindow
