/*
 * Shows which phone gets a line, which computers can read it and which devices ask to be linked,
 * and lets the user approve, dismiss, remove or reset. `readDevices` gathers all of it in one load
 * that is repeated by polling, and `andRead` reloads after each action, so the view follows the
 * service. Linking and dismissing report their errors in this section, while removing and
 * resetting run inside a confirm dialog. `start` clears earlier messages before any of them.
 */
import './deviceLinking.css'
import { Button } from 'antd'
import { useId, useState } from 'react'

import { DeviceIcon } from '#renderer/account/devices/DeviceIcon.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { deviceKind } from '#shared/account/devices.ts'
import type { DeviceLink } from '#shared/account/keyApi.ts'
import { ringsPhones } from '#shared/lines/lineRouting.ts'
import { possessive } from '#shared/values/words.ts'
import { useConfirm, type ConfirmOptions } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { SmartphoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useNow } from '#ui/useNow.ts'

import { LinkRequestCard, type LinkApproval } from './LinkRequestCard.tsx'
import { asksForLine, formatRelativeTime, heldPhone, holderName, phoneLabel } from './linkWords.ts'
import { isHeardWithout } from './whoStays.ts'

/**
 * Five seconds, so a request made on a phone turns up here without the user reloading.
 */
const POLL_MS = 5000

interface DeviceLinkingProps {
  lineId: string
  /** The line's name, else its number. */
  lineLabel: string
  /** For admins, who may give the line a new key. */
  canRotate: boolean
  /** For those who may change where calls ring. */
  onOpenRouting?: (() => void) | undefined
}

async function readDevices(lineId: string) {
  const { deviceLinks, lineControls } = window.kivo
  // The three reads run side by side. If either of the first two fails, the whole load fails. The
  // list of lines may fail alone: it then counts as empty, no line is found and `phoneRings` is
  // null.
  const [requests, links, lines] = await Promise.all([
    deviceLinks.listPending(),
    deviceLinks.list(lineId),
    lineControls.all().catch(() => []),
  ])
  const line = lines.find(({ id }) => id === lineId)
  // Filtered before the split into phone and computers, so a link with any other status shows up
  // in neither.
  const active = links.filter(({ status }) => status === 'active')
  // The first active phone is the one shown. Whatever `deviceKind` doesn't call a phone is listed
  // as a computer.
  return {
    requests: requests.filter((request) => asksForLine(request, lineId)),
    phone: active.find(({ platform }) => deviceKind(platform) === 'phone'),
    computers: active.filter(({ platform }) => deviceKind(platform) !== 'phone'),
    /** Null when it can't be told. */
    phoneRings: line ? ringsPhones(line.forwarding_rule ?? {}) : null,
  }
}

/** Which phone gets a line, which computers can read it, and who asks to. */
export function DeviceLinking({ lineId, lineLabel: line, canRotate, onOpenRouting }: DeviceLinkingProps) {
  const { deviceLinks } = window.kivo
  const now = useNow().getTime()
  const confirm = useConfirm()
  const [notice, setNotice] = useState<string | null>(null)
  /** The request that was answered last. */
  const [answered, setAnswered] = useState<string | null>(null)
  // `useId` is part of the key, so each mounted section has a reading of its own.
  const { data, failed, stale, reload } = useLoad({
    key: ['lineDialogs', 'devices', useId()],
    load: () => readDevices(lineId),
    live: { pollMs: POLL_MS },
  })

  /** Each action ends with a look at what the service made of it. */
  async function andRead(work: Promise<unknown>): Promise<void> {
    // `finally` makes the reload follow a failure too, because an action may have taken effect
    // although its answer was lost. The action's error still reaches the caller, but only after
    // the reload.
    try {
      await work
    } finally {
      await reload()
    }
  }
  const link = useAction(
    ({ request, lineIds }: LinkApproval) => andRead(deviceLinks.approve(request.request_id, lineIds)),
    {
      failure: 'Couldn’t link the phone',
      check: reload,
      inline: true,
      // One action serves all the request cards; the key lets `isBusy` tell which of them is being
      // linked.
      keyOf: ({ request }) => request.request_id,
      // The closing words come with the approval, as the card knows what was asked for.
      onDone: (_nothing, { done }) => setNotice(done),
    },
  )
  const dismiss = useAction((requestId: string) => andRead(deviceLinks.deny(requestId)), {
    failure: 'Couldn’t dismiss the request',
    check: reload,
    inline: true,
  })
  // One flag for both actions, handed to every card and to the Reset button, so that a running one
  // holds up the rest.
  const busy = link.busy || dismiss.busy
  const failure = link.failure ?? dismiss.failure
  // An answer that was lost has arrived after all once the request no longer waits.
  const isSettled = failure?.kind === 'unknown' && !data?.requests.some(({ request_id }) => request_id === answered)
  // Say an approval gets no answer: if the reload no longer lists that request, the error
  // disappears, and if it is still waiting, the error stays. Failures of another kind are shown
  // either way.
  const error = isSettled ? null : failure?.text

  /** What the last action said is over once the next one starts. */
  function start(requestId: string | null = null) {
    // Kept so that a lost answer can be matched against the requests still waiting. Removing and
    // resetting answer no request and leave it null.
    setAnswered(requestId)
    link.clear()
    dismiss.clear()
    setNotice(null)
  }

  /** Asks first, and the question stays open until it is done. */
  async function ask(
    question: Pick<ConfirmOptions, 'title' | 'text' | 'confirmLabel' | 'cancelLabel' | 'failureText' | 'run'>,
  ) {
    // Clears the old notice and errors before the question appears, so they don't stand behind it
    // or outlast a cancelled one.
    start()
    return confirm({ ...question, danger: true })
  }

  async function remove(held: DeviceLink) {
    const isPhone = deviceKind(held.platform) === 'phone'
    // Has to be known before the question opens, since its text warns when no other device would
    // ring. For a computer the check is skipped, as `&&` stops at `isPhone`.
    const isLast = isPhone && !(await isHeardWithout(lineId, held.device_id))
    const removed = await ask({
      title: isPhone ? 'Remove this phone?' : `Remove ${possessive(holderName(held))} computer?`,
      text: isPhone
        ? `It stops getting ${line}.${isLast ? ' No other device rings for it now, so its calls may then reach nobody.' : ''} You can link a phone again any time.`
        : `It gets no new keys for ${line}, but goes on reading with those that it has. If it was lost or stolen, sign it out under “Security” in Settings, and reset the security of ${line}.`,
      confirmLabel: 'Remove',
      cancelLabel: 'Keep',
      failureText: 'Couldn’t remove the phone',
      // The reload is part of the run, so the question closes only after the list has been read
      // again.
      run: () => andRead(deviceLinks.revoke(held.link_id)),
    })
    // Without a removal nothing is announced, and the section stays without a notice, as `start`
    // has already cleared the last one.
    if (!removed) return
    // `held` is the link as it was when the button was pressed, so its name can still be given
    // after the reload has dropped it from the list. The two wordings differ because a computer
    // keeps the keys it has.
    setNotice(
      isPhone
        ? `${phoneLabel(held)} no longer gets ${line}.`
        : `${held.device_name ?? 'The computer'} gets no new keys for ${line}.`,
    )
  }

  // Gives the line a new key. Devices that are still linked are updated along with it, so one that
  // is lost must be removed first, which is what the question reminds the user of.
  async function reset() {
    const done = await ask({
      title: `Reset security for ${line}?`,
      text: 'Remove any phone you no longer trust first.',
      confirmLabel: 'Reset',
      cancelLabel: 'Cancel',
      failureText: 'Couldn’t reset security',
      run: () => andRead(deviceLinks.rotateLineKey(lineId)),
    })
    if (!done) return
    setNotice(`Security reset for ${line}. Phones and computers you kept were updated automatically.`)
  }

  const { requests = [], phone, computers = [], phoneRings = null } = data ?? {}
  // `phoneRings` has three cases below: true says that calls and texts ring there, false says
  // texts only and adds the hint about Call Routing, and null leaves the sentence out.
  return (
    <section className="kivo-device-linking" aria-label={`Phone for ${line}`}>
      {(error || failed || stale) && <ErrorLine>{error ?? 'Couldn’t load this line’s phone'}</ErrorLine>}
      <p className="kivo-device-linking__notice" role="status">
        {notice}
      </p>
      {!data && !failed && <SkeletonList rows={1} />}
      {requests.map((request) => (
        <LinkRequestCard
          key={request.request_id}
          request={request}
          lineId={lineId}
          line={line}
          phone={phone}
          busy={busy}
          linking={link.isBusy(request.request_id)}
          onLink={(approval) => {
            // Comes before `run`, as it clears what both actions left behind and notes the request
            // that a lost answer is later checked against.
            start(request.request_id)
            link.run(approval)
          }}
          onDismiss={() => {
            // A dismissal notes its request as well, so an unanswered one also counts as settled
            // once the request is gone from the list.
            start(request.request_id)
            dismiss.run(request.request_id)
          }}
        />
      ))}
      {phone && (
        <div className="kivo-device-linking__card">
          <DeviceIcon platform={phone.platform} />
          <div>
            <strong>{`${heldPhone(phone)} gets ${line}`}</strong>
            <Hint>
              {phoneRings !== null && `${phoneRings ? 'Calls and texts' : 'Texts'} ring there. `}
              {`Linked ${formatRelativeTime(phone.created_at, now)}.`}
            </Hint>
            {phoneRings === false && (
              <Hint>
                Calls don’t ring there: this line’s Call Routing sends them elsewhere.{' '}
                {onOpenRouting && <LinkButton onClick={onOpenRouting}>Open Call Routing</LinkButton>}
              </Hint>
            )}
            {requests.length === 0 && (
              <Hint>
                To use a different phone: open Kivo on that phone and tap <b>Link this phone</b>. It shows up here.
              </Hint>
            )}
          </div>
          <LinkButton tone="urgent" label={`Remove ${heldPhone(phone)}`} onClick={() => void remove(phone)}>
            Remove
          </LinkButton>
        </div>
      )}
      {data && !phone && requests.length === 0 && (
        <div className="kivo-device-linking__card">
          <SmartphoneIcon size={20} />
          <div>
            <strong>{`No phone gets ${line} yet`}</strong>
            <Hint>
              On the phone, open Kivo and tap <b>Link this phone</b>. A code appears here for you to approve.
            </Hint>
            <Hint icon={<KivoLoader size={16} decorative />}>Waiting for a phone…</Hint>
          </div>
        </div>
      )}
      {data && (computers.length > 0 || canRotate) && (
        <details>
          <summary>Advanced</summary>
          {computers.length > 0 && (
            <>
              <strong>{`Computers that can also read ${line}`}</strong>
              <ul className="kivo-device-linking__computers">
                {computers.map((held) => (
                  <li key={held.link_id}>
                    {[holderName(held), held.device_name].filter(Boolean).join(' · ')}
                    <LinkButton
                      tone="urgent"
                      label={`Remove ${possessive(holderName(held))} computer`}
                      onClick={() => void remove(held)}
                    >
                      Remove
                    </LinkButton>
                  </li>
                ))}
              </ul>
            </>
          )}
          {canRotate && (
            <>
              <strong>{`Reset security for ${line}`}</strong>
              <Hint>
                If a phone was lost or stolen, remove it above, then reset. Everyone you kept is updated automatically;
                old messages stay readable.
              </Hint>
              <Button danger size="small" disabled={busy} onClick={() => void reset()}>
                Reset
              </Button>
            </>
          )}
        </details>
      )}
    </section>
  )
}
