import { createStore } from '#renderer/data/kept/createStore.ts'

export interface Writer {
  phone: string | null
  name: string | null
  email: string | null
}

/** Who wrote what somebody is looking at. If they are added as a contact, nobody has to type it again. */
export const writtenBy = createStore<Writer | null>(null)
