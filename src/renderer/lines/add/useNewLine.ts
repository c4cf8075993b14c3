import { useState } from 'react'

import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useEmergencyAddresses } from '#renderer/lines/emergency/useEmergencyAddresses.ts'
import { outgoingNote } from '#renderer/lines/forwarding/forwardingCopy.ts'
import { changeRule } from '#renderer/lines/routing/changeRule.ts'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { reloadServerLines, useServerLines } from '#renderer/lines/useServerLines.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { formatPhone, isTollFreeE164, toUsE164 } from '#shared/clients/phone.ts'
import { onPracticeHours } from '#shared/lines/lineRouting.ts'
import { andList, dots } from '#shared/values/words.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useToast } from '#ui/useToast.ts'

import { newStepReady, problemStepForError, type How, type NewLineDraft, type StepKey } from './addLineSteps.ts'
import { orderRefusal } from './orderRefusal.ts'
import { emergencyLineForNewTollFree, textingNote } from './tollFree.ts'
import { useNewLineTeam } from './useNewLineTeam.ts'
import { useNumberSearch } from './useNumberSearch.ts'

const OWNER_NOT_SAVED = 'The line is added, but whose line it is didn’t save. Set it on the line’s Details.'
const HOURS_NOT_SAVED = 'The line is added, but it rings day and night. Set its hours on the line’s page.'
const WARNING_SECONDS = 12

interface Entries {
  step: StepKey
  how: How
  name: string
  /** A user id; null for a shared line. */
  owner: string | null
  /** The user ids of those chosen to answer, besides the person who adds the line and its owner. */
  people: string[]
  oldNumber: string
  /** In the practice's open hours, or day and night. */
  rings: 'open' | 'always'
  /** Null leaves the line on the practice's default address. */
  addressId: string | null
}

/** The numbers are in display form. */
export interface AddedLine {
  id: string
  name: string
  number: string
  forwardedFrom: string | null
  tollFree: boolean
  draft: NewLineDraft
}

export interface NewLineOptions {
  session: SessionContext
  firstRun: boolean
  /** The way that is chosen at first. */
  how?: How
  onAdded: (line: AddedLine) => void
}

export type NewLine = ReturnType<typeof useNewLine>

/** What is entered for a new line, and the order of its number. */
export function useNewLine({ session, firstRun, how: firstHow = 'new', onAdded }: NewLineOptions) {
  const toast = useToast()
  const { users, me, nameOf, labelOf, membersWith } = useNewLineTeam(session)
  const addresses = useEmergencyAddresses()
  const hours = usePracticeHours()
  const localLine = emergencyLineForNewTollFree(useServerLines().data ?? [])
  const [entries, setEntries] = useState<Entries>({
    step: 'for',
    how: firstHow,
    name: firstRun ? 'Main line' : '',
    owner: null,
    people: [],
    oldNumber: '',
    rings: 'open',
    addressId: null,
  })
  const change = (fields: Partial<Entries>) => setEntries((before) => ({ ...before, ...fields }))
  const { how, owner, people, addressId } = entries
  const search = useNumberSearch(localLine !== null && how === 'new' && !firstRun)
  const { pick } = search

  const members = membersWith(people, owner)
  const name = entries.name.trim()
  const forwardedFrom = how === 'forward' ? toUsE164(entries.oldNumber) : null
  const tollFree = isTollFreeE164(pick?.number)
  const address = addresses.data?.addresses.find(({ id }) => id === (addressId ?? addresses.data?.default_id))

  const facts = {
    how,
    name,
    owner: owner && nameOf(owner),
    number: pick && dots(formatPhone(pick.number), pick.region),
    forwardedFrom: forwardedFrom && formatPhone(forwardedFrom),
    e911: addresses.data ? (address?.text ?? null) : undefined,
    tollFree,
    who: andList(members.map(labelOf)) || 'You',
    problem: null,
  }

  function refusal(error: unknown) {
    const refused = orderRefusal(error)
    if (refused.code === 'NUMBER_UNAVAILABLE') search.dropPick()
    if (problemStepForError(refused.code) === 'number') change({ step: 'number' })
    return refused
  }

  async function order(number: string) {
    const { lines, lineControls } = window.kivo
    const isCurrent = sameSession()
    const line = await lines
      .provision(number, name, {
        assignedMembers: members.map((userId) => ({ userId, role: 'member' })),
        // Also when the team couldn't be read: a line without anyone on it rings nobody.
        addSelf: true,
        emergencyAddressId: tollFree ? null : addressId,
        emergencyLineId: tollFree ? (localLine?.id ?? null) : null,
        forwardedFrom,
      })
      .catch(refusal)
    if ('ok' in line) return line
    if (!isCurrent()) return { ok: false as const }

    const warn = (text: string) => toast.warning(text, { seconds: WARNING_SECONDS })
    const missing = andList(line.members_not_added.map(labelOf))
    if (missing) warn(`The line is added, but without ${missing}. Add them in Who answers.`)
    // The service makes a line that rings day and night.
    if (entries.rings === 'open' && hours.data !== null)
      await changeRule(line.id, (stored) => onPracticeHours(stored), { turnsAiOn: false }).catch(() =>
        warn(HOURS_NOT_SAVED),
      )
    if (owner)
      await lineControls.setOwner(line.id, { kind: 'person', person_user_id: owner }).catch(() => warn(OWNER_NOT_SAVED))
    await reloadServerLines()
    return {
      id: line.id,
      name,
      number: formatPhone(line.telnyx_number || number),
      forwardedFrom: facts.forwardedFrom,
      tollFree,
      draft: facts,
    }
  }

  const add = useAction(order, { check: ['lines'], inline: true, onDone: (line) => onAdded(line) })
  // What an unknown outcome locks must stay locked.
  usePageEvent('kivo:e911-ready', () => add.failure?.kind !== 'unknown' && add.clear())
  const draft: NewLineDraft = { ...facts, problem: add.failure && problemStepForError(add.failure.code) }

  return {
    ...entries,
    draft,
    search,
    users,
    me,
    members,
    labelOf,
    addresses,
    address,
    /** The local line that would carry the picked toll-free number's 911 calls. */
    via: tollFree ? localLine : null,
    carrierNote: how === 'forward' ? outgoingNote('the new number') : textingNote(tollFree),
    ready: newStepReady('for', draft) && newStepReady('number', draft),
    /** Null with a service that keeps no practice hours. */
    hours: hours.data,
    busy: add.busy,
    error: add.error,
    /** While an order runs or its outcome is unknown, picking another number could buy two. */
    locked: add.busy || add.failure?.kind === 'unknown',
    // Cut off by a sign-out or a practice switch, the line would be left with nobody on it.
    add: () => pick && finishBeforeLeaving(add.attempt(pick.number)),
    change: (fields: Partial<Entries>) => {
      if (draft.problem === 'number') add.clear()
      change(fields)
    },
    /** The owner's name becomes the line's, unless one was typed. */
    chooseOwner: (next: string | null) => {
      const isUnnamed = !name || (owner !== null && name === nameOf(owner))
      change({ owner: next, ...(next && isUnnamed && { name: nameOf(next) }) })
    },
  }
}
