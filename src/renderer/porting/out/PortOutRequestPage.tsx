/*
 * Loads one request to move a number away, lets an owner or admin confirm or stop it, and
 * afterwards shows what was decided. The loaded request is the single source for the page: both
 * answers go through `send`, and a successful one puts the returned request into `load`, which
 * redraws everything from it. Stopping runs in a dialog and may need a fresh sign-in, after which
 * the same answer is sent a second time.
 */
import { useState } from 'react'

import './movePage.css'
import { needsFreshSignIn, useFreshSignIn } from '#renderer/account/freshSignIn/useFreshSignIn.ts'
import { StillUsed } from '#renderer/data/needs/NeededBy.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useWriteToSupport } from '#renderer/frame/help/useWriteToSupport.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import { PORT_OUT_ID, type PortOutNumber, type PortOutRequest } from '#shared/lines/portOut.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { errText } from '#ui/errText.ts'
import { CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import { MoveDetailRow, MovePage, MoveRows } from './MovePage.tsx'
import {
  answerByWords,
  answeredWords,
  longDay,
  receivedWords,
  requestTitle,
  stageLede,
  stopSubject,
  wentUnanswered,
} from './portOutWords.ts'
import { StopMoveDialog } from './StopMoveDialog.tsx'
import { REQUEST_GONE, valueOf } from './usePortOuts.ts'

export interface PortOutRequestPageProps {
  id: string
  admin: boolean
  practiceLegalName: string | null
  onBack: () => void
  /**
   * Gets the first number of the request, even when the request covers several.
   */
  onMoveDetails: (number: PortOutNumber) => void
}

/** Somebody else decided meanwhile. */
const OVER = ['ALREADY_ANSWERED', 'NOT_PENDING']

/**
 * Only a null or undefined name falls back, by kind, to "Fax number" or "Line".
 */
const nameOf = ({ displayName, kind }: PortOutNumber) => displayName ?? (kind === 'fax' ? 'Fax number' : 'Line')

/** Another phone company asks for a number, and the practice answers. */
export function PortOutRequestPage({ id, admin, practiceLegalName, onBack, onMoveDetails }: PortOutRequestPageProps) {
  // An id of the wrong form is never sent to the bridge: the load stays disabled and the page says
  // the request is gone. The hooks below still run, as their order must not change between
  // renders.
  const isPossible = PORT_OUT_ID.test(id)
  // Reloads on port-out events for this request. An event that names no request counts as meant
  // for this one, so it reloads as well.
  const load = useLoad({
    key: ['porting', 'portOut', id],
    load: async () => valueOf(await window.kivo.portOut.get(id)),
    live: { signals: (event) => event.type === 'port-out' && (event.portOutId ?? id) === id },
    enabled: isPossible,
  })
  const [stopping, setStopping] = useState(false)
  const fresh = useFreshSignIn()

  // Sends either answer and brings the page up to date when it fails in a way that leaves the
  // shown request in doubt. The result is returned as it came, so the calling action still reports
  // the failure.
  async function send(value: 'mine' | 'not_mine') {
    const result = await window.kivo.portOut.answer(id, value)
    // Not awaited, so the failure shows without waiting for the reload. With UNKNOWN the answer
    // may or may not have arrived, and only the request itself can tell.
    if (!result.ok && (OVER.includes(result.code ?? '') || result.code === 'UNKNOWN')) void load.reload()
    // Once the request is decided the dialog has nothing left to stop. After UNKNOWN it stays
    // open, since the request may still be waiting.
    if (!result.ok && OVER.includes(result.code ?? '')) setStopping(false)
    return result
  }

  const confirm = useAction(() => send('mine'), {
    check: load.reload,
    inline: true,
    onDone: ({ value }) => load.set(value),
  })
  // Tries without a sign-in first and asks for one only when the service demands it. A sign-in
  // that succeeds leads to a second `send`; one that doesn't gives null.
  const stop = useAction(
    async () => {
      const result = await send('not_mine')
      if (!needsFreshSignIn(result)) return result
      // Without a sign-in the request stays as it is, and the dialog says why.
      return (await fresh.signIn()) ? send('not_mine') : null
    },
    {
      check: load.reload,
      inline: true,
      onDone(result) {
        // Null means no sign-in took place: the request is left alone and the dialog stays open to
        // show the reason.
        if (!result) return
        load.set(result.value)
        setStopping(false)
      },
    },
  )

  const request = load.data
  // The first number gives the page its title and eyebrow and is the one named in the dialog; the
  // others appear only in the note under it.
  const [first, ...others] = request?.numbers ?? []
  const now = useNow().getTime()
  const page = { back: 'Back', onBack }
  if (!isPossible || load.failed) {
    // A request that is gone gets a plain banner, as trying again wouldn't bring it back. Other
    // failures offer a retry.
    const text = isPossible ? errText(load.error) : REQUEST_GONE
    return (
      <MovePage {...page}>
        {text === REQUEST_GONE ? (
          <Banner tone="urgent">{text}</Banner>
        ) : (
          <LoadError what="this request" text={text} onRetry={load.reload} />
        )}
      </MovePage>
    )
  }
  if (!request) {
    return (
      <MovePage {...page}>
        <SkeletonList rows={3} label="Loading request" />
      </MovePage>
    )
  }
  // A request without numbers has nothing to put in the title, so just the back link remains.
  if (!first) return <MovePage {...page} />

  const waits = request.stage === 'needs_answer'
  // Shared by both buttons, so that while one answer is on its way the other can't be given.
  const busy = confirm.busy || stop.busy
  // An answer that was lost has arrived after all once the request shows it.
  const isSettled = !waits && (confirm.failure ?? stop.failure)?.kind === 'unknown'
  // While the dialog is open it shows the error itself, so the page leaves it out. When a
  // colleague was faster, the dialog closes and the message moves to the page, next to what was
  // decided.
  const error = (stopping && waits) || isSettled ? null : (confirm.error ?? stop.error)
  return (
    <MovePage
      {...page}
      eyebrow={dots(nameOf(first), receivedWords(request.requestedAt, now))}
      title={requestTitle(first.number)}
      lede={stageLede(request)}
    >
      <Facts request={request} first={first} others={others} now={now} />
      {error && <Banner tone="urgent">{error}</Banner>}
      {admin &&
        (waits || goesAhead(request)) &&
        request.numbers.map(
          ({ lineId }) => lineId && <StillUsed key={lineId} wordsStand thing={{ kind: 'line', id: lineId }} />,
        )}
      {!waits && <Decided request={request} onMoveDetails={admin ? () => onMoveDetails(first) : undefined} />}
      {waits && !admin && <p>Ask an owner or admin to answer.</p>}
      {waits && admin && (
        <>
          <div className="kivo-move-page__buttons">
            <ActionButton look="filled" large busy={busy} onClick={confirm.run}>
              <CheckIcon size={18} />
              {confirm.busy ? 'Confirming…' : 'This was me'}
            </ActionButton>
            <ActionButton
              large
              busy={busy}
              onClick={() => {
                // Clears the last sign-in and the last failure before the dialog opens; otherwise
                // it would open with an old error.
                fresh.reset()
                stop.clear()
                setStopping(true)
              }}
            >
              I didn’t ask for this
            </ActionButton>
          </div>
          <p className="kivo-move-page__note">
            Until move day, calls and texts keep coming to Kivo. Your other lines aren’t affected.
          </p>
        </>
      )}
      {stopping && waits && (
        <StopMoveDialog
          number={formatLineNumber(first.number)}
          practice={practiceLegalName || 'your practice'}
          fresh={fresh}
          stop={stop}
          onClose={() => {
            // A sign-in may still be waiting in the browser, so it is cancelled along with the
            // dialog.
            fresh.cancel()
            setStopping(false)
          }}
        />
      )}
    </MovePage>
  )
}

interface FactsProps {
  request: PortOutRequest
  first: PortOutNumber
  others: readonly PortOutNumber[]
  now: number
}

/**
 * The table of what is known about the request. A set move date wins over the one asked for, and
 * the label changes with it. The name and the date are left out when missing, while a missing
 * network reads "Not given". The deadline shows only as long as an answer is awaited.
 */
function Facts({ request, first, others, now }: FactsProps) {
  const { requestedThrough, nameOnRequest, moveDate, requestedMoveDate, answerBy, stage } = request
  // Two further numbers give "and 2 more: …, …". With none this is an empty string, which drops
  // the note.
  const more = others.map(({ number }) => formatLineNumber(number)).join(', ')
  return (
    <MoveRows>
      <MoveDetailRow
        label="Number"
        value={dots(formatLineNumber(first.number), nameOf(first))}
        note={more && `and ${others.length} more: ${more}`}
      />
      <MoveDetailRow
        label="Requested through"
        value={requestedThrough ?? 'Not given'}
        note="The network your new provider uses. Their brand name may be different."
      />
      {nameOnRequest && <MoveDetailRow label="Name on the request" value={nameOnRequest} />}
      {(moveDate || requestedMoveDate) && (
        <MoveDetailRow
          label={moveDate ? 'Move date' : 'Move date they asked for'}
          value={longDay(moveDate ?? requestedMoveDate)}
        />
      )}
      {stage === 'needs_answer' && (
        <MoveDetailRow
          label="Answer by"
          value={answerByWords(answerBy, now)}
          note="If we don’t hear from you by then, the move goes ahead."
        />
      )}
    </MoveRows>
  )
}

/**
 * The page above uses this too. That works although it is a `const` further down, because the
 * component runs only after the module has loaded.
 */
const goesAhead = ({ stage }: PortOutRequest) => stage === 'moving' || stage === 'confirmed'

/**
 * What follows once no answer is awaited. `onMoveDetails` is undefined for members, which hides
 * the link to the details from them.
 */
function Decided({ request, onMoveDetails }: { request: PortOutRequest; onMoveDetails: (() => void) | undefined }) {
  const writeToSupport = useWriteToSupport()
  const words = answeredWords(request)
  const unanswered = wentUnanswered(request)
  return (
    <>
      {words && <p>{words}</p>}
      {unanswered && (
        <div>
          <ActionButton
            look="filled"
            large
            onClick={() => writeToSupport(stopSubject(request.numbers[0]?.number ?? null))}
          >
            Contact support
          </ActionButton>
        </div>
      )}
      {/* Whoever didn't ask for the move shouldn't be led to the account's details and its PIN. */}
      {goesAhead(request) && !unanswered && onMoveDetails && (
        <div>
          <LinkButton onClick={onMoveDetails}>What to give them</LinkButton>
        </div>
      )}
    </>
  )
}
