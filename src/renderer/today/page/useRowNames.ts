import { useMemo } from 'react'

import { tellApart } from '#renderer/data/clients/tellApart.ts'
import { useClientNames } from '#renderer/data/clients/useContactNames.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { callerShutText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { rowPlace } from '#renderer/frame/practice/rowPlace.ts'
import { useMultiPractice } from '#renderer/frame/practice/usePractice.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { lineName } from '#renderer/messages/texting/lineName.ts'
import { useConversationNames } from '#renderer/messages/useConversationNames.ts'
import { NO_CONVERSATIONS, useConversations } from '#renderer/messages/useConversations.ts'
import type { NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { leaverOf, ownersAt, ownersNameAt, phoneNowOf } from '#shared/clients/phoneOwners.ts'

/** How Today's rows name people and lines. The phones are looked up together. */
export function useRowNames({ lines, knownLines, practiceName }: ShellProps, phones: readonly (string | null)[]) {
  const saved = useClientNames(phones)
  // Once one parent has been answered, the other's row still needs the number.
  const texted = useConversationNames(useConversations().data ?? NO_CONVERSATIONS)
  const named = useMemo(() => tellApart({ ...texted, ...saved }), [texted, saved])
  const owners = usePastOwners()
  const { lines: shutLines } = useShutLines()
  const multiPractice = useMultiPractice()
  const lineOf = (lineId: string | null) => knownLines.find(({ id }) => id === lineId)
  const plainLine = (lineId: string | null) => lineName(lineOf(lineId))
  const line = (lineId: string | null) => plainLine(lineId) && rowPlace(practiceName, plainLine(lineId), multiPractice)
  return {
    /** Also from another line than the client wrote to. Before the lines have loaded, nothing speaks against it. */
    canText: lines.length === 0 || lines.some(({ sms_enabled }) => sms_enabled),
    /** Whoever had the number at that moment: for what decides, and for the eye. */
    owners: (phone: string, at: number) => ownersAt(owners, phone, at, saved[phone]),
    saved: (phone: string, at: number) => ownersNameAt(owners, phone, at, saved[phone]),
    /** With the number where it tells two parents apart. */
    person(phone: string, at: number) {
      const name = ownersNameAt(owners, phone, at, saved[phone])
      return name ? named(name, phone) : formatPhone(phone)
    },
    /** Where somebody is reached now. With their name, also if only they left a phone that their family kept. */
    reach: (phone: string, at: number, name?: string | null) =>
      name ? (leaverOf(owners, phone, at, name)?.phoneNow ?? phone) : phoneNowOf(owners, phone, at),
    /** Why a row names no caller. */
    whyShut: ({ kind, lineId, followed = null }: NeedYouRow) =>
      callerShutText(shutLines, lineOf(lineId), {
        waits: kind === 'crisis' ? kind : 'missed',
        followed_by: followed,
      }),
    /** Empty for a line that isn't known. */
    line,
    plainLine,
    /** Empty too while the practice has only one line. */
    lineAmongSeveral: (lineId: string) => (lines.length > 1 ? line(lineId) : ''),
  }
}

export type RowNames = ReturnType<typeof useRowNames>

/** What every row of the screen is given. */
export interface RowContext extends Pick<ShellProps, 'onNavigate' | 'onOpenContact'> {
  names: RowNames
  now: number
  /** The practice's. */
  zone: string | null
}
