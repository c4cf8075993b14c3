import { withChanges } from '#renderer/data/clients/directory.ts'
import { currentDirectory, type Directory } from '#renderer/data/clients/useDirectory.ts'
import { createStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import type { ContactInput, PersonRecord } from '#shared/clients/contacts.ts'
import type { CreatedPerson } from '#shared/ipcChannels/contacts.ts'

/** Contacts with a new number or address for which the service doesn't have their "No texts" or fee exemption yet. */
export const pendingHandovers = createStore<readonly string[]>([])

export const markHandover = (personId: string): void => pendingHandovers.set((ids) => [...ids, personId])

export type ContactChanges = ReturnType<typeof createContactChanges>

/** Every change that the page can make. Each rejects on failure, and shows its result in the list at once. */
export function createContactChanges(setDirectory: Load<Directory>['set'], onHandoverFailed: () => void) {
  const { people } = window.kivo
  const isCurrent = sameSession()
  let tagQueue: Promise<unknown> = Promise.resolve()

  const show = (changed: PersonRecord[], removed: string[] = []) =>
    setDirectory((directory) => ({ ...directory, entries: withChanges(directory.entries, changed, removed) }))

  function noteHandover(personId: string): void {
    if (!isCurrent()) return
    markHandover(personId)
    onHandoverFailed()
  }

  async function update(personId: string, patch: ContactInput): Promise<void> {
    const saved = await people.update(personId, patch)
    if (saved) show([saved.contact])
    if (saved?.handover_failed) noteHandover(personId)
  }

  return {
    update,
    put: (contact: PersonRecord) => show([contact]),

    /** Resolves the new contact, or the one that the service already has for the number or address. */
    async create(input: ContactInput, sharesPhone: boolean): Promise<CreatedPerson> {
      const answer = await people.create(input, sharesPhone)
      show([answer.ok ? answer.contact : answer.existing])
      return answer
    },

    /** The whole list is saved, so each change waits for the one before and starts from its result. */
    changeTags(personId: string, change: (tags: string[]) => string[]): Promise<void> {
      const saved = tagQueue.then(() => {
        const contact = currentDirectory()?.entries.find(({ key }) => key === personId)?.contact
        if (!contact) throw new Error('contact_not_found')
        return update(personId, { tags: change(contact.tags) })
      })
      tagQueue = saved.catch(() => {})
      return saved
    },

    async remove(personId: string, rev: number): Promise<void> {
      await people.remove(personId, rev)
      show([], [personId])
    },

    async merge(keepId: string, dropId: string): Promise<void> {
      const { handover_failed, ...merged } = await people.merge(keepId, dropId)
      show([merged], [dropId])
      if (handover_failed || pendingHandovers.get().includes(dropId)) noteHandover(keepId)
    },
  }
}
