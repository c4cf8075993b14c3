import { createStore } from '#renderer/data/kept/createStore.ts'

/** A fax sent from this computer. The recipient's and the client's names are as the dialog showed them. */
export interface SendingNote {
  faxId: string
  toName: string | null
  client: string | null
}

/** Sent faxes not yet seen delivered or failed. A store, so that the watch outlives a lock. */
export const watchedFaxes = createStore<readonly SendingNote[]>([])

/** What went wrong with a send after its dialog had closed. It waits here while Kivo is locked, where no toast is seen. */
export const sendWarnings = createStore<readonly string[]>([])

export const warnOfSend = (text: string): void => sendWarnings.set((texts) => [...texts, text])
