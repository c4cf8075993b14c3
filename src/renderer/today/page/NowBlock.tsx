/*
 * Shows the cards for what can't wait, crisis calls first and then lines with a 911 problem.
 * NowBlock picks at most one card to carry the filled button, and the others get tinted ones. A
 * crisis card works from the crisis call inside the row where there is one, because the row itself
 * may stand for something later from the same phone.
 */
import { MarkHandledButton } from '#renderer/calls/crisis/MarkHandledButton.tsx'

import './nowBlock.css'
import { useIsRecorded } from '#renderer/calls/detail/useCallRecording.ts'
import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { conversationPath, playPath } from '#renderer/frame/shell/navigation.ts'
import type { E911Row } from '#renderer/lines/emergency/e911State.ts'
import type { NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import { bestTimeWords, crisisWords, missedWords, rowDetail } from '#renderer/today/needYou/needYouWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { dayAndTimeLabel } from '#shared/time/day.ts'
import { dots, firstName } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PhoneIcon, SirenIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { kivoWords } from '#ui/spine/spineText.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { linePath } from './todayRules.ts'
import type { RowContext } from './useRowNames.ts'

/**
 * Shared by both cards, with the row type left open.
 */
interface CardProps<Row> {
  row: Row
  context: RowContext
  /**
   * True for at most one card in the block.
   */
  filled: boolean
}

/**
 * Offers the call back first, then whatever can be heard or read about the call, then marking it
 * handled. Each part appears only if the row has what it needs.
 */
function CrisisCard({ row, context: { names, now, onNavigate, onOpenContact }, filled }: CardProps<NeedYouRow>) {
  const { crisis } = row
  // Phone and time come from the same source, so names are those of whoever had the phone when the
  // crisis call came. With the crisis at 2 and the row at 3, owners are looked up at 2.
  const { phone, at } = crisis ?? row
  // Used for the contact page, which falls back to the original number if this is empty.
  const reach = names.reach(phone, at)
  // A number that the caller asked to be called at goes before the one they called from. If the
  // result is empty, the call button is left out.
  const callTo = names.reach(crisis?.callBackTo ?? phone, at)
  const calling = useCallBack(row.lineId, callTo)
  // Only a saved name goes on the button, and otherwise it says "Call back". The heading uses
  // names.person, which needs no saved name here.
  const savedName = names.saved(phone, at)
  const owners = names.owners(phone, at)
  // Of a phone that several share, the earlier call may be another's, who still waits once this one is reached.
  const earlier = !crisis || owners.length > 1 ? [] : crisis.earlier
  const words = crisisWords(row, owners)
  // The hook has to run on every render, so a row without a crisis call passes null instead of
  // skipping it. The result decides both the advice to listen and the Play call link.
  const recorded = useIsRecorded(crisis ? { id: crisis.callId, line_id: crisis.lineId } : null)
  // While row.shut is set, the card gives the reason and hides the Mark handled button. Calling
  // back stays possible.
  return (
    <article className="kivo-now-block__card">
      <p className="kivo-text-quiet">{dots(dayAndTimeLabel(at, now), names.line(crisis?.lineId ?? row.lineId))}</p>
      <h3 className="kivo-now-block__heading">
        <StatusDot tone="urgent" label="Possible crisis" />
        <span>
          {phone ? (
            <button type="button" onClick={() => onOpenContact(reach || phone)}>
              {names.person(phone, at)}
            </button>
          ) : (
            'A caller'
          )}{' '}
          may be in crisis
        </span>
      </h3>
      {words && (
        <p className="kivo-now-block__words" dir="auto">
          {words}
        </p>
      )}
      {(crisis?.callBackTo ?? row.callback?.bestTime) && (
        <p>
          {dots(
            crisis?.callBackTo ? `Wants to be called at ${formatPhone(crisis.callBackTo)}` : 'Wants a call back',
            bestTimeWords(row.callback, crisis?.at ?? row.at),
            row.callback?.department,
          )}
        </p>
      )}
      {row.missedAt && <p>{dots(missedWords(row), dayAndTimeLabel(row.missedAt, now))}</p>}
      <p className="kivo-text-quiet">
        {kivoWords(rowDetail(row))}
        {recorded && ' Listen, then call back.'}
      </p>
      {row.shut && <p>{names.whyShut(row)}</p>}
      <div className="kivo-now-block__actions">
        {callTo && (
          <ActionButton look={filled ? 'filled' : 'tinted'} busy={calling.busy} onClick={() => calling.run()}>
            <PhoneIcon size={16} />
            {savedName ? `Call ${firstName(savedName)} back` : 'Call back'}
          </ActionButton>
        )}
        {crisis && (
          <>
            {recorded && <LinkButton onClick={() => onNavigate(playPath(crisis.callId))}>Play call</LinkButton>}
            {row.voicemail && (
              <LinkButton onClick={() => onNavigate(playPath(row.voicemail?.callId ?? ''))}>Play voicemail</LinkButton>
            )}
            {row.message && (
              <LinkButton onClick={() => onNavigate(conversationPath(row.message?.conversationId ?? ''))}>
                Read texts
              </LinkButton>
            )}
            {!row.shut && <MarkHandledButton lineId={crisis.lineId} callId={crisis.callId} earlier={earlier} />}
          </>
        )}
      </div>
    </article>
  )
}

/**
 * Has one action, which opens the details of the affected line, where the problem is dealt with.
 */
const EmergencyCard = ({ row, context, filled }: CardProps<E911Row>) => (
  <article className="kivo-now-block__card">
    <p className="kivo-text-quiet">{row.lineName}</p>
    <h3 className="kivo-now-block__heading">
      <StatusDot tone="urgent" />
      {row.title}
    </h3>
    <p className="kivo-text-quiet">{row.detail}</p>
    <div className="kivo-now-block__actions">
      <ActionButton
        look={filled ? 'filled' : 'tinted'}
        onClick={() => context.onNavigate(linePath(row.lineId, 'details'))}
      >
        <SirenIcon size={16} />
        Fix 911
      </ActionButton>
    </div>
  </article>
)

interface NowBlockProps {
  crises: readonly NeedYouRow[]
  e911: readonly E911Row[]
  context: RowContext
  /** The screen already shows its one filled button. */
  filledTaken: boolean
}

/** What can't wait: possible crisis calls, and lines whose 911 calls would fail. */
export function NowBlock({ crises, e911, context, filledTaken }: NowBlockProps) {
  // The first crisis row with a phone wins, since one without may have no call button to fill. If
  // there is none, the first 911 row gets it. The cards compare by identity, so this must be the
  // same object as in the lists. Null matches no row.
  const filled = filledTaken ? null : (crises.find(({ phone }) => phone) ?? e911[0])
  return (
    <section className="kivo-now-block" aria-label="Now" data-clears-corner>
      <SectionMarker variant="eyebrow">Now</SectionMarker>
      {crises.map((row) => (
        <CrisisCard key={row.key} row={row} context={context} filled={row === filled} />
      ))}
      {e911.map((row) => (
        <EmergencyCard key={row.key} row={row} context={context} filled={row === filled} />
      ))}
    </section>
  )
}
