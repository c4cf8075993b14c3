/*
 * Gathers the facts and actions for one open fax from the page model, the done controller and the
 * fax API. A changed label or contact goes through one shared update action, and the record that
 * comes back is put in the fax store. Marking done takes another path: it goes through the
 * controller, which can still undo it before the page saves.
 */
import { useContext } from 'react'

import type { FaxesPageModel } from '#renderer/fax/list/useFaxesPage.ts'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { upsertFax } from '#renderer/fax/model/useFaxes.ts'
import { contactPath } from '#renderer/frame/shell/navigation.ts'
import type { FaxLabel, FaxRecord, FaxUpdate } from '#shared/practice/fax.ts'
import { SpineDoneContext, useDonePhase } from '#ui/spine/spineDone.ts'

export type FaxDetailModel = ReturnType<typeof useFaxDetail>

/** What can be done with the open fax. */
export function useFaxDetail(fax: FaxRecord, page: FaxesPageModel) {
  const controller = useContext(SpineDoneContext)?.controller
  // Counts as done in the returned model while the mark is under way, before the record itself
  // says so.
  const pending = useDonePhase(fax.id) !== 'rest'
  const update = useFaxAction((change: FaxUpdate) => window.kivo.fax.update(fax.id, change), {
    failure: 'Couldn’t save that. Try again.',
    onDone: (saved) => upsertFax(saved.fax),
    // Callers build a new object each time, so the key is its text: equal changes give equal keys.
    keyOf: (change) => JSON.stringify(change),
  })

  const client = page.clientOf(fax)
  // A missing client proves nothing until the people have loaded. Until then a set contactId still
  // counts as a client, so the suggested step is "done" and no deletion notice flashes up.
  const clientDeleted = fax.contactId !== null && !client && page.peopleLoaded
  const hasClient = fax.contactId !== null && !clientDeleted

  function markDone(done: boolean) {
    // The save waits in onCommit. Unmarking first tries to undo a press for this fax, and saves
    // false itself when there was none to undo.
    if (done) controller?.press(fax.id, { label: FAX_COPY.doneToast, onCommit: () => page.saveDone(fax, true) })
    else if (!controller?.undo(fax.id)) void page.saveDone(fax, false)
  }

  async function attach(contactId: string, name: string) {
    // Null when no client was attached, so "Undo" then detaches the fax again.
    const before = fax.contactId
    if (!(await update.attempt({ contactId }))) return
    // It is saved already; the page's toast only lends its "Undo" and the shortcut for it.
    const onUndo = () => update.run({ contactId: before })
    // A fresh id keeps this press apart from the fax's own id, which would make the fax look done.
    controller?.press(crypto.randomUUID(), { label: `Attached to ${name}`, onCommit: () => {}, onUndo })
  }

  return {
    fax,
    page,
    busy: update.busy,
    done: fax.done || pending,
    client,
    clientName: page.clientNameOf(fax),
    clientDeleted,
    /** The step to suggest first. */
    primary: hasClient ? 'done' : fax.label === 'referral' ? 'create' : 'attach',
    markDone,
    attach,
    // Without a text, labelText is sent as null rather than left out.
    setLabel: (label: FaxLabel | null, labelText: string | null = null) => update.run({ label, labelText }),
    openClient: () => fax.contactId && page.onNavigate(contactPath(fax.contactId)),
  } as const
}
