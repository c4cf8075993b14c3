/*
 * Shows what another provider needs to take over a phone or fax number, and lets the user reveal,
 * change or remove its transfer PIN. The details are loaded without the PIN on display; the PIN is
 * fetched by a separate call that may demand a new sign-in. useTransferPin holds the revealed PIN,
 * the editor state and the notice, and the page passes that one object to the rows, the copy
 * button and the editor. After a reveal or a save the details are loaded again, so the dates in
 * the PIN row keep up.
 */
import './movePage.css'
import { useEffect, useState } from 'react'

import { useFreshOnce } from '#renderer/account/freshSignIn/useFreshOnce.ts'
import { needsFreshSignIn } from '#renderer/account/freshSignIn/useFreshSignIn.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import type { MoveDetails, PortOutTarget } from '#shared/lines/portOut.ts'
import { practiceDetailsPlace } from '#shared/values/placeText.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { errText } from '#ui/errText.ts'
import { DownloadIcon, ExternalLinkIcon, EyeIcon, EyeOffIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useCovered } from '#ui/theme/covered.ts'

import { MoveDetailRow, MovePage, MoveRows } from './MovePage.tsx'
import { PinEditor } from './PinEditor.tsx'
import { shortDay } from './portOutWords.ts'
import { copyAllText, CURRENT_PROVIDER, PIN_SHOWN_MS, TYPE_OF_MOVE } from './transferPin.ts'
import { valueOf } from './usePortOuts.ts'

const FOOTNOTE = 'Only owners and admins can see it. We note each time it’s shown.'
const TO_SAVE = 'A transfer PIN lets someone move this number away, so we ask you to sign in again before changing it.'
const TO_SHOW = 'The transfer PIN lets someone move this number away, so we ask you to sign in again before showing it.'
/**
 * Shared by the statement download, the reveal and the save, so their failures appear on the page
 * in the same way. The two PIN actions spread it and add their own onDone.
 */
const FAILED = { failure: 'Something went wrong. Try again.', check: ['porting'], inline: true } as const

export interface MoveNumberPageProps {
  target: PortOutTarget
  onBack: () => void
}

/** What another phone company asks for when it takes over a number. */
export function MoveNumberPage({ target, onBack }: MoveNumberPageProps) {
  // There is no polling; the port-out signal is what refreshes the details while the page is open.
  // The target is part of the key, so each number has its own entry.
  const load = useLoad({
    key: ['porting', 'moveDetails', target],
    load: async () => valueOf(await window.kivo.portOut.details(target)),
    live: { signals: ['port-out'], pollMs: false },
  })
  const pin = useTransferPin(target, () => void load.reload())
  const statement = useAction(() => window.kivo.portOut.saveStatement(target), FAILED)

  const details = load.data
  // Before the details arrive, the shape of the target tells fax from line, so the back link and
  // the side text are right from the first render.
  const fax = details ? details.kind === 'fax' : 'faxNumberId' in target
  // Covers the download and the reveal. A failed save is shown in the editor instead, next to the
  // entry it concerns.
  const error = statement.error ?? pin.error
  const name = details && (details.displayName ?? (fax ? 'Fax number' : 'Line'))
  // The hint about moving several numbers together needs both another number and a shared billing
  // number. Otherwise this is falsy and the paragraph is left out.
  const sharedNumber = details && details.otherNumbers > 0 && details.sharedBillingNumber
  return (
    <MovePage
      back={fax ? 'Fax number' : 'Line'}
      onBack={onBack}
      eyebrow={details && dots(name, formatLineNumber(details.number))}
      title="Move this number to another provider"
      lede="Sign up with your new phone company first. When they ask for your current account, give them these details. Kivo keeps working until the move is done."
      aside={<HowItWorks fax={fax} helpUrl={details?.helpUrl} />}
    >
      {sharedNumber && (
        <p>Moving more than one? Give them all at once; use {formatLineNumber(sharedNumber)} as the billing number.</p>
      )}
      {error && <Banner tone="urgent">{error}</Banner>}
      {pin.notice && <Banner tone="info">{pin.notice}</Banner>}
      {load.failed && <LoadError what="these details" text={errText(load.error)} onRetry={load.reload} />}
      {load.loading && <SkeletonList rows={3} />}
      {details && (
        <>
          <Details details={details} fax={fax} pin={pin} />
          <div className="kivo-move-page__buttons">
            <LinkButton icon={<DownloadIcon size={16} />} disabled={statement.busy} onClick={statement.run}>
              Download details (PDF)
            </LinkButton>
            <CopyButton label="Copy all" text={copyAllText(details, pin.shown)} />
          </div>
          <Banner tone="attention" title="Keep Kivo until the move is done.">
            {fax
              ? 'Don’t cancel your plan or release this fax number before then. A released number goes back to the phone company and can’t be moved. Faxes keep arriving here until move day.'
              : 'Don’t cancel your plan or remove this line before then. A removed number goes back to the phone company and can’t be moved. Calls keep ringing here until move day.'}
          </Banner>
        </>
      )}
      {pin.dialogs}
      {details && pin.editing && (
        <PinEditor
          number={details.number}
          hasPin={details.pin.isSet}
          saving={pin.saving}
          error={pin.saveError}
          onSave={pin.save}
          onCancel={pin.closeEditor}
        />
      )}
    </MovePage>
  )
}

/** The PIN is on screen for two minutes at most, and never behind the lock. */
function useTransferPin(target: PortOutTarget, reload: () => void) {
  // The PIN is wrapped in an object for two reasons. An empty PIN still counts as shown, so it
  // gets a timer and a Hide button. And each reveal makes a new object, which restarts the timer
  // even if the PIN is the same.
  const [shown, setShown] = useState<{ pin: string } | null>(null)
  const [editing, setEditing] = useState(false)
  const [notice, setNotice] = useState<string | null>(null)
  const covered = useCovered()
  // Set during render, not in an effect: React then discards this output and renders again before
  // anything reaches the screen. The PIN stays hidden after the cover lifts and has to be revealed
  // again.
  if (covered && shown) setShown(null)
  useEffect(() => {
    if (!shown) return
    const timer = setTimeout(() => setShown(null), PIN_SHOWN_MS)
    // Runs when the PIN is hidden, replaced or the page is left, so an old timer can't cut short a
    // later reveal.
    return () => clearTimeout(timer)
  }, [shown])

  // Two instances, because the reason given to the user differs between showing and changing. Both
  // dialogs are returned below and must be rendered by the page for the sign-in to appear.
  const toShow = useFreshOnce(TO_SHOW, FOOTNOTE)
  const toSave = useFreshOnce(TO_SAVE, FOOTNOTE)
  const reveal = useAction(
    async () => {
      const result = await toShow.withFresh(() => window.kivo.portOut.revealPin(target))
      // An answer that still asks for a sign-in becomes null, which onDone takes as nothing done:
      // no PIN is shown and no error is raised.
      return needsFreshSignIn(result) ? null : result
    },
    {
      ...FAILED,
      onDone(result) {
        if (!result) return
        // A missing PIN becomes an empty string, which the row draws as a dash without a copy
        // button.
        setShown({ pin: result.value.pin ?? '' })
        // Fetches the details again, since the hidden row tells when and to whom the PIN was last
        // shown.
        reload()
      },
    },
  )
  // Null removes the PIN and a string sets it, so the editor needs just one save function for
  // both.
  const save = useAction(
    async (pin: string | null) => {
      const { setPin, clearPin } = window.kivo.portOut
      const result = await toSave.withFresh(() => (pin === null ? clearPin(target) : setPin(target, pin)))
      return needsFreshSignIn(result) ? null : result
    },
    {
      ...FAILED,
      onDone(result, pin) {
        // With the sign-in not completed, the editor stays open and the entry isn't lost.
        if (!result) return
        setEditing(false)
        // A PIN still on screen would be the one from before the change, and Copy all would pick
        // it up as well.
        setShown(null)
        setNotice(pin ? 'PIN saved. We emailed the owner that it changed (without the PIN).' : 'PIN removed.')
        reload()
      },
    },
  )

  // Here shown is flattened to the PIN itself: null means hidden, while an empty string means
  // revealed but empty. Callers must compare with null and not test for truth.
  return {
    shown: shown && shown.pin,
    reveal: reveal.run,
    revealing: reveal.busy,
    hide: () => setShown(null),
    error: reveal.error,
    editing,
    edit: () => {
      // Drops the error of an earlier save, so the editor doesn't open with a stale message.
      save.clear()
      setEditing(true)
    },
    closeEditor: () => setEditing(false),
    save: save.run,
    saving: save.busy,
    saveError: save.error,
    notice,
    dialogs: (
      <>
        {toShow.dialog}
        {toSave.dialog}
      </>
    ),
  }
}

const DETAILS = practiceDetailsPlace(kivoConfig)

type TransferPin = ReturnType<typeof useTransferPin>

/**
 * The rows follow the loaded details, except for the PIN row, which also needs the reveal state.
 * Missing values get a text in their place, and the fax flag changes just the wording.
 */
function Details({ details, fax, pin }: { details: MoveDetails; fax: boolean; pin: TransferPin }) {
  const { nameOnAccount, alsoKnownAs, serviceAddress, accountNumber } = details
  const billingNumber = formatLineNumber(details.billingNumber)
  // Without a text there is no copy button, so placeholders such as "Not set" can't be copied as
  // if they were details.
  const copy = (text: string | null, what: string) => text && <CopyButton withIcon text={text} what={what} />
  return (
    <MoveRows>
      <MoveDetailRow
        label="Name on the account"
        value={nameOnAccount ?? 'Not set'}
        note={`${alsoKnownAs ? `Also known as ${alsoKnownAs}. ` : ''}Your legal business name, as on file in ${DETAILS}.`}
        action={copy(nameOnAccount, 'name on the account')}
      />
      <MoveDetailRow
        label="Service address"
        value={serviceAddress ?? `Not set: add it in ${DETAILS}`}
        action={copy(serviceAddress, 'service address')}
      />
      <MoveDetailRow
        label="Account number"
        value={accountNumber}
        note="Kivo’s phone network doesn’t use account numbers. Give the phone number."
        action={copy(accountNumber, 'account number')}
      />
      <MoveDetailRow
        label="Billing telephone number"
        value={billingNumber}
        action={copy(billingNumber, 'billing telephone number')}
      />
      <PinRow details={details} pin={pin} />
      <MoveDetailRow
        label="Type of move"
        value={TYPE_OF_MOVE}
        note={`Moving all of this number. Your other Kivo ${fax ? 'numbers' : 'lines'} stay.`}
      />
      <MoveDetailRow
        label="Current provider"
        value={CURRENT_PROVIDER}
        note="The phone network Kivo runs on. Most forms find it from the number."
      />
    </MoveRows>
  )
}

/**
 * Shared by the two cases without a PIN, which differ in their note and in whether one can be set.
 */
const NO_PIN = { label: 'Transfer PIN', value: 'None. Leave it blank.' }

/**
 * Checks the cases in a fixed order: PINs not in use for this number, none set, revealed, and
 * finally hidden. The first two come before the revealed case, so once reloaded details say the
 * PIN is gone, no old value is drawn.
 */
function PinRow({ details: { pin: stored }, pin }: { details: MoveDetails; pin: TransferPin }) {
  // Used by both the revealed and the hidden row, so the PIN can be changed without showing it
  // first.
  const change = <LinkButton onClick={pin.edit}>Change PIN</LinkButton>
  if (!stored.enabled) return <MoveDetailRow {...NO_PIN} note="Kivo doesn’t use a transfer PIN for this number." />
  if (!stored.isSet) {
    return (
      <MoveDetailRow
        {...NO_PIN}
        note="You can choose one. Your new provider would then need it to move the number."
        action={<LinkButton onClick={pin.edit}>Set a PIN</LinkButton>}
      />
    )
  }
  // Compared with null because an empty PIN also counts as revealed.
  if (pin.shown !== null) {
    return (
      <MoveDetailRow
        label="Transfer PIN"
        value={pin.shown || '—'}
        note={<>Hides again in 2 minutes · {change}</>}
        action={
          <>
            {pin.shown && <CopyButton withIcon text={pin.shown} what="transfer PIN" />}
            <LinkButton icon={<EyeOffIcon size={16} />} onClick={pin.hide}>
              Hide
            </LinkButton>
          </>
        }
      />
    )
  }
  const { chosenAt, lastShownAt, lastShownByName } = stored
  // The date may be missing, in which case the sentence simply ends earlier.
  const chosen = chosenAt ? `You chose it on ${shortDay(chosenAt)}` : 'You chose it'
  // Stays falsy if the PIN has no recorded showing. A showing without a name reads "last shown to
  // someone" plus the day.
  const lastShown = lastShownAt && `last shown to ${lastShownByName ?? 'someone'}, ${shortDay(lastShownAt)}`
  return (
    <MoveDetailRow
      label="Transfer PIN"
      value={
        <span role="img" aria-label="Hidden">
          ••••••
        </span>
      }
      note={
        <>
          {dots(chosen, lastShown)} · {change}
        </>
      }
      action={
        <LinkButton icon={<EyeIcon size={16} />} disabled={pin.revealing} onClick={pin.reveal}>
          Show
        </LinkButton>
      }
    />
  )
}

/**
 * Drawn beside the details and also before they arrive, so helpUrl can be undefined. The link then
 * falls back to the guide's path under the configured help address.
 */
function HowItWorks({ fax, helpUrl }: { fax: boolean; helpUrl: string | undefined }) {
  const guide = useAction(
    () => window.kivo.system.openExternal(helpUrl ?? `${kivoConfig.helpUrl}/move-a-number-away`),
    { failure: 'The guide couldn’t be opened. Try again.' },
  )
  // Pairs of title and text. The titles double as React keys, so they have to differ from each
  // other.
  const steps = [
    [
      'Sign up with the new provider',
      'Give them the details on the left. Ask them to move the number, not to give you a new one.',
    ],
    [
      'We ask you to confirm',
      'When their request reaches us, you get an email and a notice here. Answer “This was me” and it goes ahead. It usually reaches us within a day.',
    ],
    [
      'Move day',
      `Your new provider sets the date, often a few business days out. ${fax ? 'Faxes arrive' : 'Calls ring'} here until then.`,
    ],
    ['After the move', `${fax ? 'Faxes' : 'Calls, voicemail and texts'} from before stay in Kivo.`],
  ]
  return (
    <>
      <h2>How the move works</h2>
      <ol>
        {steps.map(([title, text]) => (
          <li key={title}>
            <b>{title}</b>
            {text}
          </li>
        ))}
      </ol>
      <p>
        {fax
          ? 'Ask your new provider how faxes reach you there before move day.'
          : 'Texting and 911 are set up again at the new provider. Ask them about both before move day.'}
        <br />
        <LinkButton icon={<ExternalLinkIcon size={14} />} onClick={guide.run}>
          Read the full guide
        </LinkButton>
      </p>
    </>
  )
}
