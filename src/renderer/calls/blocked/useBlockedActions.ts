/*
 * Keeps the unblocks and not-spam marks made on this page as local state laid over the loaded
 * data, and sends them to the service. An unblock is sent only when its toast commits, while a
 * not-spam mark goes out at once and its undo is a second request. If a request fails, the local
 * change is reversed. Unblocks are held by phone key and marks by call id.
 */
import { use, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import type { BlockedNumberRow } from '#shared/calls/callHistory.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { SpineDoneContext } from '#ui/spine/spineDone.ts'

import { blockedRow, type BlockedEvent } from './blockedModel.ts'
import type { BlockedLoads } from './useBlockedCalls.ts'
import { useConfirmBlock, wholeNumber } from './useConfirmBlock.tsx'

const unblockToastId = (phone: string) => `unblock:${phoneKey(phone)}`

/** Unblock, block and "Not spam". The page shows each at once, and takes it back if the service refuses. */
export function useBlockedActions(list: BlockedLoads['list'], reloadCalls: () => Promise<void>) {
  const controller = use(SpineDoneContext)?.controller
  const [unblocked, setUnblocked] = useState<ReadonlyMap<string, BlockedNumberRow | null>>(new Map())
  const [allowed, setAllowed] = useState<ReadonlySet<string>>(new Set())

  const forgetUnblock = (phone: string) =>
    setUnblocked((held) => new Map([...held].filter(([key]) => key !== phoneKey(phone))))
  const showAllowed = (id: string, on: boolean) =>
    setAllowed((held) => new Set(on ? [...held, id] : [...held].filter((other) => other !== id)))

  // forgetUnblock is handed over because isListed says false for a number held in `unblocked`,
  // even one that is back on the list.
  const { confirmBlock, dialog } = useConfirmBlock('call', forgetUnblock)

  const sendUnblock = useAction((number: string) => window.kivo.blockedNumbers.unblock(number), {
    check: ['calls', 'blocked'],
    failure: 'Couldn’t unblock the number. Try again.',
    keyOf: (number) => number,
    onDone: (answer) => list.set(answer),
  })
  const sendAllow = useAction(({ lineId, id }: BlockedEvent) => window.kivo.blockedCalls.allow(lineId, id), {
    check: ['calls', 'blocked'],
    failure: 'Couldn’t save that. Try again.',
    keyOf: ({ id }) => id,
  })
  const sendAllowUndo = useAction(({ lineId, id }: BlockedEvent) => window.kivo.blockedCalls.allow(lineId, id, true), {
    check: ['calls', 'blocked'],
    failure: 'Couldn’t undo. Try again.',
    keyOf: ({ id }) => id,
  })

  /** Nothing is sent until the undo toast has gone. */
  function unblock(phone: string, title: string) {
    // Taken now, since a reload drops the row: the detail still shows its facts, and the commit
    // sends the number as the list writes it.
    const row = blockedRow({ numbers: list.data ?? null }, phone)
    setUnblocked((held) => new Map(held).set(phoneKey(phone), row))
    async function commit() {
      if (!(await sendUnblock.attempt(row?.number ?? wholeNumber(phone)))) forgetUnblock(phone)
    }
    // Without a toast there is no undo to wait for, so the unblock is sent right away.
    if (!controller) return void commit()
    controller.press(unblockToastId(phone), {
      label: `Unblocked ${title}`,
      onCommit: commit,
      onUndo: () => forgetUnblock(phone),
    })
  }

  function blockAgain(phone: string, name: string | undefined) {
    // While the toast can still be undone nothing has been sent, so undoing is enough. After that,
    // blocking has to be confirmed anew.
    if (!controller?.undo(unblockToastId(phone))) confirmBlock({ phone, name })
  }

  /** Sent at once; resolves whether it was saved. */
  async function allow(event: BlockedEvent): Promise<boolean> {
    showAllowed(event.id, true)
    const saved = await sendAllow.attempt(event)
    if (saved) void reloadCalls()
    else showAllowed(event.id, false)
    return saved
  }

  async function undoAllow(event: BlockedEvent) {
    showAllowed(event.id, false)
    if (!(await sendAllowUndo.attempt(event))) showAllowed(event.id, true)
    // Reloads whether or not the undo was saved.
    await reloadCalls()
  }

  async function allowWithUndo(event: BlockedEvent) {
    if (!(await allow(event))) return
    const label = 'Not spam · they’ll ring next time'
    // The mark was already sent, so the commit has nothing to do.
    controller?.press(`allow:${event.id}`, { label, onCommit: () => {}, onUndo: () => void undoAllow(event) })
  }

  return { unblocked, allowed, unblock, blockAgain, confirmBlock, allow, allowWithUndo, dialog }
}
