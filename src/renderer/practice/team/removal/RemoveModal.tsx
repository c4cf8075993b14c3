/*
 * Leads someone through removing a member, one dialog for each step. useHandover holds the
 * addresses and says which step is current, while useTakeover holds the tasks that pass to
 * somebody else; this component only draws their state and passes clicks back. The confirmation is
 * a dialog of its own, and the other steps share one frame. Both hooks stay mounted through all
 * steps, so choices survive going back and forth.
 */
import { Button, Select } from 'antd'
import type { ReactNode } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { firstNameOf, memberName } from '#renderer/practice/team/teamWords.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { PersonalAddress, TeamMember } from '#shared/team/team.ts'
import { andList } from '#shared/values/words.ts'
import { Dialog, type DialogProps } from '#ui/dialogs/Dialog.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { ConfirmRemoval } from './ConfirmRemoval.tsx'
import { fullAddress, shortAddress } from './handover.ts'

import './removal.css'
import { useHandover, type Handover } from './useHandover.ts'
import { useTakeover } from './useTakeover.tsx'

interface RemoveModalProps {
  member: TeamMember
  members: readonly TeamMember[]
  lines: readonly LineRecord[]
  onClose: () => void
  onDone: () => void
}

/** Removes someone from the practice, once each of their e-mail addresses has someone else to read it. */
export function RemoveModal({ member, members, lines, onClose, onDone }: RemoveModalProps) {
  // This comes first because its handOver is given to useHandover, which runs it ahead of each
  // removal call. Both hooks must stay above the early return for the confirmation, as React needs
  // the same hooks in the same order on each render.
  const takeover = useTakeover(member, members, onClose)
  const handover = useHandover(member, members, takeover.handOver, onDone)
  const { step, addresses, busy, go } = handover
  const first = firstNameOf(member)

  // A null id, or one that is not among the members, reads as “Someone”, so a sentence never shows
  // a bare id for a person it can't find.
  function nameOf(userId: string | null): string {
    const successor = members.find((one) => one.user_id === userId)
    return successor ? memberName(successor) : 'Someone'
  }
  function firstNameOfId(userId: string | null): string {
    const successor = members.find((one) => one.user_id === userId)
    return successor ? firstNameOf(successor) : 'Someone'
  }

  if (step === 'confirm') {
    return (
      <ConfirmRemoval
        member={member}
        lines={lines}
        handover={handover}
        takeover={takeover}
        nameOf={nameOf}
        onClose={onClose}
        onDone={onDone}
      />
    )
  }

  // An address leaves this list as soon as its own handover is complete, so the waiting texts
  // shrink while others are still pending.
  const waitingFor = addresses.filter((address) => !address.handover_complete)
  // The buttons are spread last and replace the disabled Continue, which remains for steps that
  // have nothing to continue with. The key makes React mount a new dialog at each step, so nothing
  // kept inside the previous one carries over.
  const frame = (content: ReactNode, buttons: Pick<DialogProps, 'action' | 'footer'> = {}) => (
    <Dialog
      key={step}
      title={`Remove ${memberName(member)}?`}
      width={520}
      busy={busy}
      error={handover.error}
      action={{ label: 'Continue', disabled: true, onClick: () => {} }}
      onClose={onClose}
      {...buttons}
    >
      <div className="kivo-removal">{content}</div>
    </Dialog>
  )
  const cancel = (
    <Button disabled={busy} onClick={onClose}>
      Cancel
    </Button>
  )

  // The confirmation has returned above, so these cases cover every step that is left and each
  // returns a dialog.
  switch (step) {
    case 'loading':
      return frame(<p>Loading…</p>)
    case 'offline':
      return frame(<p role="alert">Connect to the internet to remove someone</p>, {
        action: { label: 'Try again', onClick: handover.reload },
      })
    case 'error':
      return frame(
        <p role="alert">
          Couldn’t load addresses. Try again. <LinkButton onClick={handover.reload}>Try again</LinkButton>
        </p>,
      )
    case 'successors':
      return frame(<Successors first={first} handover={handover} />, {
        action: {
          label: 'Continue',
          busyLabel: 'Working…',
          disabled: !handover.isReady,
          onClick: handover.nameSuccessors,
        },
      })
    // The live region lets screen readers announce when an address drops out. Going back to the
    // successors also ends the polling, and it keeps the picks made so far.
    case 'handover':
      return frame(
        <div aria-live="polite">
          {waitingFor.map((address) => (
            <p key={address.sender_id}>
              Handing over {shortAddress(address)} to {firstNameOfId(address.successor_sub)}.
            </p>
          ))}
          <p>Waiting for {memberName(member)}’s computer, or another reader’s, to open Kivo.</p>
        </div>,
        {
          footer: (
            <>
              {cancel}
              <Button disabled={busy} onClick={() => go('successors')}>
                Change who gets them
              </Button>
            </>
          ),
        },
      )
    // Polling goes on in this step, so a reader who turns up late still leads to the confirmation.
    // “Keep waiting” starts the waiting time afresh. “Remove now” skips the confirmation, which is
    // why the tasks are shown here too and must have an heir or an explicit nobody first.
    case 'no_reader_online':
      return frame(
        <>
          <NoReader addresses={waitingFor} firstNameOfId={firstNameOfId} />
          {takeover.part}
        </>,
        {
          footer: (
            <>
              <Button disabled={busy} onClick={() => go('handover')}>
                Keep waiting
              </Button>
              <Button type="primary" danger disabled={busy || !takeover.isReady} onClick={handover.removeNow}>
                {busy ? 'Working…' : 'Remove now'}
              </Button>
            </>
          ),
        },
      )
  }
}

function Successors({ first, handover }: { first: string; handover: Handover }) {
  // The picks come from the handover and already mix earlier answers with new choices. An address
  // without a valid pick gets null below, which makes the Select show its placeholder.
  const { addresses, candidates, picks, pick, busy } = handover
  const options = candidates.map((one) => ({ value: one.user_id, label: memberName(one) }))
  return (
    <>
      <p>Before {first} leaves, choose who gets each of their email addresses. Clients may go on writing to them.</p>
      {addresses.map((address, index) => (
        <div key={address.sender_id} className="kivo-removal__address">
          <span>{fullAddress(address)}: who should get this address?</span>
          <Select
            aria-label={`Who gets ${fullAddress(address)}`}
            placeholder="Choose someone"
            autoFocus={index === 0}
            disabled={busy}
            options={options}
            value={picks[address.sender_id] ?? null}
            onChange={(successor: string) => pick(address.sender_id, successor)}
          />
        </div>
      ))}
      {candidates.length === 0 && <p>Invite someone first: nobody else on your team can take these addresses yet.</p>}
    </>
  )
}

/** The address that gets what was meant for one without a reader; null while it isn't known. */
async function fallbackAddress(): Promise<string | null> {
  const answer = await window.kivo.emailSenders.list()
  // The caller turns null into general wording, so a failed lookup never blocks the dialog.
  if (answer.state !== 'ok') return null
  const shared = answer.settings?.address ?? null
  const sender = answer.senders.find(({ kind }) => kind === 'practice')
  if (!sender) return shared
  return sender.domain ? `${sender.local_part}@${sender.domain}` : (shared ?? sender.local_part)
}

interface NoReaderProps {
  addresses: readonly PersonalAddress[]
  firstNameOfId: (userId: string | null) => string
}

function NoReader({ addresses, firstNameOfId }: NoReaderProps) {
  // While loading, and when no address is known, the sentence below still reads properly with
  // these general words.
  const fallback =
    useLoad({ key: ['practice', 'fallbackAddress'], load: fallbackAddress }).data ?? 'the practice address'
  return (
    <>
      <p>No computer that can read {andList(addresses.map(shortAddress))} has opened Kivo yet.</p>
      <ul>
        {addresses.map((address) => (
          <li key={address.sender_id}>
            Past emails to {shortAddress(address)} stay locked unless someone who can read them opens Kivo. New replies
            go to {fallback} until {firstNameOfId(address.successor_sub)} opens Kivo.
          </li>
        ))}
      </ul>
    </>
  )
}
