/*
 * Shows what is left of one line that moved away: a banner about where its calls and texts go now,
 * and two tabs with its past calls and its past text conversations. The chosen tab decides which
 * list is mounted, and each list loads its own data by line id. A separate load finds out whether
 * the move went unanswered, and if so puts an urgent banner that leads to support above the rest.
 * Nothing here changes the line.
 */
import './movedAway.css'
import { useRef, useState } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useWriteToSupport } from '#renderer/frame/help/useWriteToSupport.ts'
import { conversationPath, navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { formatLineNumber, senderLabel } from '#shared/clients/phone.ts'
import type { MovedAwayNumber } from '#shared/lines/portOut.ts'
import { formatDate } from '#shared/time/day.ts'
import { Banner } from '#ui/Banner.tsx'
import { MessageIcon, PhoneIncomingIcon, PhoneMissedIcon, PhoneOutgoingIcon, VoicemailIcon } from '#ui/icons/icons.ts'
import { ListRow } from '#ui/page/ListRow.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { callWords } from './callWords.ts'
import { MovePage } from './MovePage.tsx'
import { NOT_ASKED, shortDay, stopSubject } from './portOutWords.ts'
import { movedUnanswered } from './usePortOuts.ts'

/**
 * Size of the first read of calls. Each "show older" doubles it: 100, 200, 400.
 */
const CALLS_READ = 100
const TABS = [
  { value: 'calls', label: 'Calls' },
  { value: 'texts', label: 'Texts' },
] as const

const LOADING = <SkeletonList rows={3} />
/**
 * Null gives an empty string instead of a date, and so does 0, so a row without a time just has no
 * meta text.
 */
const dayOf = (at: number | null) => (at ? formatDate(at, 'monthDay') : '')

export interface MovedAwayLinePageProps {
  item: MovedAwayNumber
  onBack: () => void
}

/** The history of a line that moved to another provider, as far as this computer has it. */
export function MovedAwayLinePage({ item, onBack }: MovedAwayLinePageProps) {
  // Calls and Texts are different components in the same place, so switching tabs unmounts one of
  // them. Calls then starts again with its first limit when it comes back.
  const [tab, setTab] = useState<'calls' | 'texts'>('calls')
  // The banner needs a true value. While this load runs or after it fails, the page simply shows
  // without it, and the history below doesn't wait for it.
  const { data: unanswered } = useLoad({
    key: ['porting', 'unanswered', item.portOutId],
    // A null or undefined answer is stored as false, so the load ends with a definite value and no
    // banner.
    load: async () => (await movedUnanswered(item)) ?? false,
  })
  const writeToSupport = useWriteToSupport()
  const name = item.displayName || 'Line'
  return (
    <MovePage
      back="Lines"
      onBack={onBack}
      eyebrow="Line · moved away"
      title={name}
      lede={`${formatLineNumber(item.number)} moved to another provider on ${shortDay(item.movedAwayAt)}`}
    >
      {unanswered && (
        <Banner
          tone="urgent"
          title="Nobody at your practice confirmed this move"
          action="Contact support"
          onAction={() => writeToSupport(stopSubject(item.number))}
        >
          {NOT_ASKED}
        </Banner>
      )}
      <Banner tone="info" title="Calls and texts to this number now go to another provider.">
        Everything from before stays here, read only, until you close your Kivo account. Nobody is charged for this
        line.
      </Banner>
      <TabBar aria-label="History" items={TABS} value={tab} onChange={setTab} />
      <div role="tabpanel" aria-label={tab === 'calls' ? 'Calls' : 'Texts'}>
        {tab === 'calls' ? <Calls lineId={item.id} /> : <Texts lineId={item.id} />}
      </div>
    </MovePage>
  )
}

/**
 * Direction is tested first, so an outbound call that ended in voicemail still gets the outgoing
 * icon. For inbound calls, any outcome other than voicemail, answered or completed counts as
 * missed, null included. callWords decides in the same order, which keeps icon and text in
 * agreement.
 */
function iconOf({ direction, outcome }: CallHistoryRow) {
  if (direction === 'outbound') return PhoneOutgoingIcon
  if (outcome === 'voicemail') return VoicemailIcon
  return outcome === 'answered' || outcome === 'completed' ? PhoneIncomingIcon : PhoneMissedIcon
}

function Calls({ lineId }: { lineId: string }) {
  // A ref, because the number is only read inside `load` and nothing is drawn from it. It isn't
  // part of the key either, so a longer read replaces the shorter one under the same key.
  const limit = useRef(CALLS_READ)
  const calls = useLoad({
    key: ['porting', 'pastCalls', lineId],
    load: async () => {
      const rows = await window.kivo.calls.list(lineId, { limit: limit.current })
      // A full read means there may be more. With exactly 100 calls the button appears once; the
      // next read asks for 200, gets 100, and the button goes.
      return { rows, hasOlder: rows.length >= limit.current }
    },
  })
  async function showOlder(): Promise<void> {
    // Has to come before the reload, since `load` reads the ref when it runs. The reload fetches
    // the whole longer list again, not just the older part.
    limit.current *= 2
    await calls.reload()
  }
  return (
    <Loaded from={calls} what="calls" placeholder={LOADING}>
      {({ rows, hasOlder }) =>
        rows.length === 0 ? (
          <p className="kivo-moved-away__none">No calls on this computer from before the move.</p>
        ) : (
          <>
            {rows.map((call) => {
              const Icon = iconOf(call)
              // The other party's number: whoever was called on an outbound call, whoever called
              // otherwise.
              const other = call.direction === 'outbound' ? call.to_number : call.from_number
              return (
                <ListRow
                  key={call.id}
                  icon={<Icon size={16} />}
                  title={formatLineNumber(other) || 'Unknown number'}
                  subtitle={callWords(call)}
                  meta={dayOf(call.created_at)}
                />
              )
            })}
            {hasOlder && <ShowOlder what="calls" load={showOlder} />}
          </>
        )
      }
    </Loaded>
  )
}

function Texts({ lineId }: { lineId: string }) {
  // Reads the conversations of all lines and keeps those of this one, so unlike the calls there is
  // no limit and no way to show older ones. A click on a row opens that conversation.
  const texts = useLoad({
    key: ['porting', 'pastTexts', lineId],
    load: async () => (await window.kivo.conversations.listAll()).filter(({ line_id }) => line_id === lineId),
  })
  return (
    <Loaded from={texts} what="texts" placeholder={LOADING}>
      {(rows) =>
        rows.length === 0 ? (
          <p className="kivo-moved-away__none">No texts on this computer from before the move.</p>
        ) : (
          rows.map(({ id, contact_phone, last_message_at }) => (
            <ListRow
              key={id}
              icon={<MessageIcon size={16} />}
              title={senderLabel(contact_phone)}
              subtitle="Text conversation"
              meta={dayOf(last_message_at)}
              onClick={() => navigateTo(conversationPath(id))}
            />
          ))
        )
      }
    </Loaded>
  )
}
