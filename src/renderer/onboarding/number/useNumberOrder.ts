/*
 * Orders a number as a line of the practice and keeps track of how that goes. place turns the
 * chosen people into members, adds the 911 route that fits the kind of number and sends the order;
 * useAction runs it and supplies busy and the refusal. The picked 911 address is kept here, so the
 * row that changes it through emergencyOf and the order that sends it must share one instance of
 * this hook.
 */
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { orderRefusal } from '#renderer/lines/add/orderRefusal.ts'
import { emergencyLineForNewTollFree } from '#renderer/lines/add/tollFree.ts'
import { useEmergencyAddresses } from '#renderer/lines/emergency/useEmergencyAddresses.ts'
import { reloadServerLines, useServerLines } from '#renderer/lines/useServerLines.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import type { NewLine } from '#shared/lines/lines.ts'
import { andList } from '#shared/values/words.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useToast } from '#ui/useToast.ts'

import { membersOf, userIdOf, userLabel, type LinePeople } from './numberRules.ts'

const WARNING_SECONDS = 12

export interface WantedLine {
  number: string
  name: string
  people: LinePeople
}

export interface NumberOrderOptions {
  myEmail: string
  /** Shown when a refusal brings no sentence of its own. */
  failure: string
  onDone: (line: NewLine) => void
}

export type NumberOrder = ReturnType<typeof useNumberOrder>

/** Makes a number a line of the practice, with its 911 address and its members. */
export function useNumberOrder({ myEmail, failure, onDone }: NumberOrderOptions) {
  const toast = useToast()
  const { data: users } = usePracticeUsers()
  const addresses = useEmergencyAddresses()
  // Toll-free numbers send their 911 calls through this line. Without one, offersTollFree is
  // false.
  const localLine = emergencyLineForNewTollFree(useServerLines().data ?? [])
  // Null until someone picks an address. emergencyOf then shows the default one, while the order
  // itself carries null.
  const [addressId, setAddressId] = useState<string | null>(null)

  async function place({ number, name, people }: WantedLine) {
    // Has to be taken before the order is sent, so that the check afterwards can tell whether the
    // session is still the same.
    const isCurrent = sameSession()
    // Decides which 911 field is filled: a toll-free number sends emergencyLineId and a null
    // address, a local one sends the picked address and a null line.
    const tollFree = isTollFreeE164(number)
    // A failed call doesn't throw out of here: orderRefusal's result takes the place of the line.
    // If the users haven't loaded, the user id is unknown, and membersOf leaves addSelf on instead
    // of listing the person.
    const line = await window.kivo.lines
      .provision(number, name.trim(), {
        ...membersOf(people, userIdOf(users, myEmail)),
        emergencyAddressId: tollFree ? null : addressId,
        emergencyLineId: tollFree ? (localLine?.id ?? null) : null,
      })
      .catch((error: unknown) => orderRefusal(error, failure))
    // The "ok" key tells a refusal from a line. After a change of session the line is still
    // returned, but without a toast or a reload that would land in the next session.
    if ('ok' in line || !isCurrent()) return line

    // Members who couldn't be added don't undo the order. The line is returned as usual, and a
    // warning names them.
    const missing = andList(line.members_not_added.map((userId) => userLabel(users, userId)))
    if (missing)
      toast.warning(`The number is yours, but ${missing} couldn’t be added. Add them under Team Members in Lines.`, {
        seconds: WARNING_SECONDS,
      })
    // Not awaited, so the result of the order doesn't wait for the list of lines.
    void reloadServerLines()
    return line
  }

  const { attempt, busy, failure: refused, clear } = useAction(place, { check: ['lines'], inline: true, onDone })
  return {
    busy,
    refused,
    clear,
    /** While an order runs or its outcome is unknown, choosing another number could buy two. */
    locked: busy || refused?.kind === 'unknown',
    offersTollFree: localLine !== null,
    // Cut off by a sign-out, the line would be left with nobody on it.
    place: (wanted: WantedLine) => finishBeforeLeaving(attempt(wanted)),
    /** What the row with the 911 address needs. */
    emergencyOf: (number: string | null) => ({
      via: isTollFreeE164(number) ? localLine : null,
      addresses,
      address: addresses.data?.addresses.find(({ id }) => id === (addressId ?? addresses.data?.default_id)),
      change: (fields: { addressId: string }) => setAddressId(fields.addressId),
    }),
  }
}
