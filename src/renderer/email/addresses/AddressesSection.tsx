/*
 * Shows the addresses a practice sends from and carries out each change to them. A row's action
 * goes to act, which asks for confirmation where needed and sends the change through guarded,
 * which handles the busy flag, fresh sign-in and failed calls. The answer then goes to settle,
 * which sets the notice and reads the data again. All rows share one open id, one busy flag and
 * one notice. Reader changes by an owner first fetch the newest list, because the service takes
 * that list as a whole.
 */
import './addresses.css'
import { Switch } from 'antd'
import { useState } from 'react'

import { needsFreshSignIn } from '#renderer/account/freshSignIn/useFreshSignIn.ts'
import { useWithFreshSignIn } from '#renderer/account/freshSignIn/useWithFreshSignIn.tsx'
import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type {
  EmailSender,
  ReaderChange,
  ReadersChanged,
  SenderChange,
  SenderFailure,
} from '#shared/email/emailSenders.ts'
import { isAdmin, isOwner } from '#shared/team/roles.ts'
import { Banner } from '#ui/Banner.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { showWhenMounted } from '#ui/showWhenMounted.ts'
import { LoadError } from '#ui/states/LoadError.tsx'

import { AddAddress } from './AddAddress.tsx'
import {
  ADDRESSES_COPY as COPY,
  failureText,
  handoverNotice,
  newReaderNotice,
  removeAddressConfirm,
  removeReaderConfirm,
  type Notice,
} from './addressCopy.ts'
import { AddressRow, type AddressAction } from './AddressRow.tsx'
import {
  addressText,
  connectedDomains,
  firstNameOf,
  isAddressOwner,
  nameOf,
  practiceFallback,
  readersWith,
  readersWithout,
  type Viewer,
} from './addressRules.ts'
import { ApproveThisComputer } from './ApproveThisComputer.tsx'
import { GiveModal } from './GiveModal.tsx'
import { useAddresses } from './useAddresses.ts'

/**
 * Has an entry for each tone of Notice; a tone added there needs one here as well.
 */
const BANNER_TONE = { ok: 'neutral', warn: 'attention', error: 'urgent' } as const

/** What the owner of an address signs a new list of readers for. */
const SIGNED: readonly AddressAction['kind'][] = ['add_reader', 'remove_reader', 'confirm_readers']

/**
 * The least that guarded and settle need from an answer; the individual calls may return more when
 * they succeed.
 */
type Result = { ok: true } | SenderFailure

/** Settings › Email addresses: what the team sends from, and who reads the replies. */
export function AddressesSection({ session }: SectionProps) {
  const { list, reload, reloadAll, members, footer, needsApproval } = useAddresses()
  const saved = useSaved()
  const confirm = useConfirm()
  const addressSignIn = useWithFreshSignIn({ text: COPY.freshSignIn })
  const switchSignIn = useWithFreshSignIn({ text: COPY.freshSignInSwitch })
  const [openId, setOpenId] = useState<string | null>(null)
  const [giving, setGiving] = useState<EmailSender | null>(null)
  const [notice, setNotice] = useState<Notice | null>(null)
  // Set while a call runs, not while a dialog waits for the person.
  const [busy, setBusy] = useState(false)

  // Null while loading and in the off, offline and error states, so the values below fall back to
  // empty ones and the list isn't drawn.
  const read = list?.state === 'ok' ? list : null
  // The viewer's id comes with the list, the roles from the session. Until the list is read, sub
  // is null.
  const viewer: Viewer = { sub: read?.me ?? null, owner: isOwner(session), admin: isAdmin(session) }
  const shared = read?.settings?.address ?? null
  const domains = connectedDomains(read?.senders ?? [], read?.settings ?? null)
  const name = (sub: string | null) => nameOf(sub, members, viewer)

  /** One change at a time, with a fresh sign-in where the service wants one. Null when the person declined that. */
  async function guarded<Answer extends Result>(
    change: () => Promise<Answer>,
    signIn = addressSignIn,
  ): Promise<Answer | SenderFailure | null> {
    // Taken before the first wait, so that an answer arriving after the session has changed can be
    // told apart and dropped.
    const isCurrent = sameSession()
    setBusy(true)
    setNotice(null)
    // Counts how often the change was tried. If the last answer still asks for a fresh sign-in,
    // one run means the person declined, which gives null and no message; two runs mean they
    // signed in and were asked again, which gives sign_in_unfinished.
    let runs = 0
    const answer = await signIn.withFreshSignIn<Answer | SenderFailure>(() => {
      runs += 1
      // A rejected call becomes an ordinary failure, so it can't skip the setBusy(false) below and
      // leave the buttons disabled.
      return change().catch(() => ({ ok: false, code: 'failed' }))
    })
    setBusy(false)
    if (!isCurrent()) return null
    if (!needsFreshSignIn(answer)) return answer
    return runs > 1 ? { ok: false, code: 'sign_in_unfinished' } : null
  }

  /** Whether the change went through. */
  function settle(answer: Result | null, done: Notice | null = null): boolean {
    // Null covers a declined sign-in and a changed session: nothing is shown and nothing is
    // reloaded.
    if (!answer) return false
    // Success without a done notice sets null, which leaves no banner.
    setNotice(answer.ok ? done : { tone: 'error', text: failureText(answer) })
    if (answer.ok) saved()
    // After a lost answer, only the list tells what became of the change.
    if (answer.ok || answer.code === 'unknown') void reloadAll()
    return answer.ok
  }

  // Resolves to whether the save succeeded. AddAddress gets it as onAdd and needs that result to
  // decide what happens to its form.
  const save = async (change: SenderChange) => settle(await guarded(() => window.kivo.emailSenders.save(change)))

  // added is the new reader's name and is used only in the notice about a key that still waits for
  // their computer.
  async function changeReaders(change: ReaderChange, added?: string) {
    const answer = await guarded<ReadersChanged>(() => window.kivo.emailSenders.readers(change))
    settle(answer, answer?.ok ? handoverNotice(answer.handover, added) : null)
  }

  // Tries without confirmation first, since only the service's answer tells that one is required.
  // On PART2_CONFIRM_REQUIRED it asks, then calls itself with confirmed set, which adds the
  // confirm field to the change.
  async function switchTeam(team_regular_allowed: boolean, confirmed = false) {
    const change = { team_regular_allowed, ...(confirmed ? { confirm: 'regular_email_part2' as const } : {}) }
    const answer = await guarded(() => window.kivo.emailSenders.saveSettings(change), switchSignIn)
    // A null answer has no ok field, so it takes this way too, and settle ignores it.
    if (answer?.ok !== false || answer.code !== 'PART2_CONFIRM_REQUIRED') return settle(answer)
    if (await confirm({ title: 'Let the team send regular emails', text: COPY.part2, confirmLabel: 'Turn on' }))
      await switchTeam(team_regular_allowed, true)
  }

  /** Readers are signed as a whole list, so a change starts from the one that the service has now. */
  async function withNewestReaders({ id }: EmailSender): Promise<EmailSender | null> {
    const isCurrent = sameSession()
    setBusy(true)
    const answer = await window.kivo.emailSenders.list().catch(() => null)
    setBusy(false)
    if (!isCurrent()) return null
    // An address that has gone, or whose readers are null, ends in the failure below. A list
    // signed without knowing the present readers could drop people from it.
    const found = answer?.state === 'ok' && answer.senders.find((one) => one.id === id)
    if (found && found.readers) return found
    settle({ ok: false, code: answer?.state === 'offline' ? 'offline' : 'failed' })
    return null
  }

  // Turns a row's action into a change. Actions that need agreement return without sending when
  // the dialog is declined. The switch works on sender, which may be newer than the row that was
  // clicked.
  async function act(shown: EmailSender, action: AddressAction) {
    // Only the owner signs lists. An admin who takes a reader off someone else's address sends
    // just that one name, so no fresh list is needed.
    const signsList = isAddressOwner(viewer, shown) && SIGNED.includes(action.kind)
    const sender = signsList ? await withNewestReaders(shown) : shown
    if (!sender) return
    const { id: sender_id, owner_sub } = sender
    const address = addressText(sender, shared)
    // Worked out again from sender, because the copy just read may name a different owner than the
    // one on screen.
    const owns = isAddressOwner(viewer, sender)
    // Whoever isn't the owner changes something of theirs.
    const toldOwner = owns || !owner_sub ? null : name(owner_sub)
    switch (action.kind) {
      case 'rename':
        return save({ op: 'rename', sender_id, display_name: action.name })
      case 'sign':
        return save({ op: 'signature', sender_id, signature: action.signature })
      case 'give':
        // Opens the dialog only; the rest happens in given.
        return setGiving(sender)
      case 'reload':
        return reload()
      case 'add_reader': {
        const added = name(action.sub)
        if (!(await confirm({ title: 'Add a reader', text: newReaderNotice(added), confirmLabel: 'Add reader' })))
          return
        // Built on the newest list: if the service has dana and lee, adding kim sends dana, lee,
        // kim, even where the row still showed sam.
        const readers = readersWith(sender, action.sub)
        return changeReaders({ op: 'set', sender_id, readers, added: [action.sub] }, added)
      }
      case 'confirm_readers': {
        // Signed are exactly the names that the dialog shows.
        const readers = readersWith(sender)
        const text = `${readers.map(name).join(', ')} may read ${address}.`
        if (!(await confirm({ title: COPY.confirmReaders, text, confirmLabel: 'Confirm' }))) return
        return changeReaders({ op: 'set', sender_id, readers, added: [], confirm_all: true })
      }
      case 'remove_reader': {
        const text = removeReaderConfirm(name(action.sub), address, toldOwner)
        if (!(await confirm({ title: 'Remove reader', text, confirmLabel: 'Remove', danger: true }))) return
        // The owner sends the whole list without this reader; anyone else names only the reader to
        // remove.
        return changeReaders(
          owns
            ? { op: 'set', sender_id, readers: readersWithout(sender, action.sub), added: [] }
            : { op: 'remove', sender_id, sub: action.sub },
        )
      }
      case 'remove': {
        const text = (
          <>
            {removeAddressConfirm(address, toldOwner)}
            <NeededBy thing={{ kind: 'sender', id: sender_id, address }} />
          </>
        )
        if (!(await confirm({ title: 'Remove address', text, confirmLabel: 'Remove', danger: true }))) return
        // Closes the panel before the answer arrives. If the removal fails, the row stays in the
        // list, closed, with the error in the banner.
        setOpenId(null)
        return save({ op: 'remove', sender_id })
      }
    }
  }

  // Gets the owner's name as GiveModal shows it, so "You" stands for the viewer. Sends no change
  // itself: it closes the dialog, tells whose computer is to make the key, and reads the list
  // again.
  function given(owner: string) {
    setGiving(null)
    // giving still holds the sender here, because setGiving(null) takes effect only with the next
    // render.
    const text =
      owner === 'You'
        ? `Making a new key for ${giving?.local_part}@.`
        : `Waiting for ${firstNameOf(owner)} to open Kivo.`
    setNotice({ tone: 'ok', text })
    void reload()
  }

  // The notice is drawn outside the read block, so an error stays visible when the list itself
  // can't be shown. Settings that are null give a retry instead of a switch, since "off" would be
  // a guess.
  return (
    <SectionLayout title={COPY.title} sub={COPY.sub}>
      {!list && <p role="status">Loading addresses…</p>}
      {list?.state === 'error' && <LoadError what="addresses" onRetry={reload} />}
      {list?.state === 'off' && <p>{COPY.off}</p>}
      {list?.state === 'offline' && (
        <p role="status">
          {COPY.offline} <LinkButton onClick={() => void reload()}>Try again</LinkButton>
        </p>
      )}
      {notice && (
        <div ref={showWhenMounted}>
          <Banner tone={BANNER_TONE[notice.tone]}>{notice.text}</Banner>
        </div>
      )}
      {read && (
        <>
          {needsApproval && <ApproveThisComputer onApproved={() => void reloadAll()} />}
          <SettingsSection title="Sending addresses">
            {read.senders.length === 0 && <SettingsRow label={COPY.none} />}
            {read.senders.map((sender) => (
              <AddressRow
                key={sender.id}
                sender={sender}
                address={addressText(sender, shared)}
                fallback={practiceFallback(read.senders, shared)}
                viewer={viewer}
                members={members}
                starter={[session.user_name, session.practice_display_name || session.practice_name, footer]}
                open={openId === sender.id}
                busy={busy}
                onToggle={() => setOpenId(openId === sender.id ? null : sender.id)}
                onAction={(action) => void act(sender, action)}
              />
            ))}
          </SettingsSection>
          {viewer.admin && domains.length > 0 && (
            <AddAddress domains={domains} members={members} busy={busy} onAdd={save} />
          )}
          {viewer.admin && domains.length === 0 && read.settings && (
            <p className="kivo-addresses__note">{COPY.ownDomainNeeded}</p>
          )}
          {read.settings ? (
            <SettingsSection>
              <TeamSwitch
                on={read.settings.team_regular_allowed}
                owner={viewer.owner}
                busy={busy}
                onChange={(on) => void switchTeam(on)}
              />
            </SettingsSection>
          ) : (
            <LoadError what="email settings" onRetry={reload} />
          )}
        </>
      )}
      {giving && (
        <GiveModal sender={giving} viewer={viewer} members={members} onClose={() => setGiving(null)} onDone={given} />
      )}
      {addressSignIn.dialog}
      {switchSignIn.dialog}
    </SectionLayout>
  )
}

interface TeamSwitchProps {
  on: boolean
  owner: boolean
  busy: boolean
  onChange: (on: boolean) => void
}

/**
 * Shows the setting to everyone but gives the control to the practice owner only; other admins get
 * a line of text with the present state.
 */
function TeamSwitch({ on, owner, busy, onChange }: TeamSwitchProps) {
  if (!owner)
    return (
      <SettingsRow
        label={COPY.teamSwitch}
        description={`${on ? 'Allowed' : 'Not allowed'}. ${COPY.teamSwitchOwnerOnly}`}
      />
    )
  return (
    <SettingsRow
      label={COPY.teamSwitch}
      description={COPY.teamSwitchSub}
      control={<Switch aria-label={COPY.teamSwitch} checked={on} disabled={busy} onChange={onChange} />}
    />
  )
}
