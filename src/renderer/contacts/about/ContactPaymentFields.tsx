/*
 * Shows one contact's payment and reachability settings as separate blocks, and the view's flags
 * decide which of them appear. Each group defined here saves through its own hook call, so its
 * busy state and its error stay within its block. What was saved goes back through onSaved, and
 * the controls take their values from the contact that is passed in, not from state of their own.
 */
import { Select } from 'antd'

import { pendingHandovers } from '#renderer/contacts/contactChanges.ts'
import { useStore } from '#renderer/data/kept/createStore.ts'
import { ScheduledTexts } from '#renderer/messages/texting/ScheduledTexts.tsx'
import { permitFor } from '#shared/clients/clientReach.ts'
import {
  CHANNEL_PREF_VALUES,
  channelPrefValueOf,
  feesOffOf,
  type ChannelPref,
} from '#shared/clients/contactPayments.ts'
import { dots } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutBlock, AboutSub } from './AboutBlock.tsx'
import { LanguageGroup } from './LanguageGroup.tsx'
import { PayerGroup } from './PayerGroup.tsx'
import { CONTACT_PAYMENTS_COPY as COPY } from './paymentsCopy.ts'
import type { ContactPaymentsView } from './useContactPaymentsView.ts'
import { useSaveContactSettings, type ContactSettingsProps } from './useSaveContactSettings.ts'

/**
 * Built once, since the values and labels don't depend on the contact.
 */
const CHANNEL_OPTIONS = CHANNEL_PREF_VALUES.map((value) => ({ value, label: COPY.channels[value].label }))

export function ContactPaymentFields({ view, ...setting }: ContactSettingsProps & { view: ContactPaymentsView }) {
  // The list of waiting ids lives outside this component, so the notice is still there after the
  // contact is closed and opened again.
  const pending = useStore(pendingHandovers, (ids) => ids.includes(setting.contact.person_id))
  return (
    <>
      {/* Also while the view is off: the outage that stopped the hand-over may have hidden the other groups. */}
      {pending && <PendingHandover {...setting} />}
      {view.on && <PayerGroup {...setting} />}
      {view.missedVisitPolicyOn && <FeesGroup {...setting} canSet={view.canSetFees} />}
      {view.on && <ChannelGroup {...setting} />}
      {view.needs1557 && <LanguageGroup {...setting} />}
    </>
  )
}

function PendingHandover({ contact: { person_id }, onSaved }: ContactSettingsProps) {
  const resend = useSaveContactSettings(
    () => window.kivo.contactPayments.resend(person_id),
    (saved) => {
      onSaved(saved)
      // Takes only this person off the shared list, which also removes the banner. Other contacts
      // may still be waiting for theirs.
      pendingHandovers.set((ids) => ids.filter((id) => id !== person_id))
    },
  )
  return (
    <AboutBlock error={resend.error}>
      <Banner
        actions={
          <LinkButton disabled={resend.busy} onClick={() => resend.run()}>
            Send again
          </LinkButton>
        }
      >
        {COPY.handoverPending}
      </Banner>
    </AboutBlock>
  )
}

/**
 * `canSet` only locks the switch: a person who may not change the fees still sees the setting and
 * the policy.
 */
function FeesGroup({ contact, onSaved, canSet }: ContactSettingsProps & { canSet: boolean }) {
  const save = useSaveContactSettings(
    (on: boolean) => window.kivo.contactPayments.setMissedVisitFees(contact.person_id, on),
    onSaved,
  )
  // The contact's setting is read as "fees off", while the switch shows whether fees are asked
  // for, hence the negation: `off` true gives an unchecked switch. The handler passes the new
  // switch state on as it is, so true means that fees are asked for.
  const off = feesOffOf(contact)
  return (
    <AboutBlock label={COPY.fees} error={save.error}>
      <div className="kivo-about-block__switch">
        {COPY.askForFees}
        <BusySwitch
          size="small"
          aria-label={dots(COPY.fees, COPY.askForFees)}
          checked={!off}
          disabled={!canSet}
          loading={save.busy}
          onChange={(on) => save.run(on)}
        />
      </div>
      {off && <AboutSub>{COPY.feesOff(contact.first_name.trim())}</AboutSub>}
      <AboutSub>{COPY.feesPolicy}</AboutSub>
    </AboutBlock>
  )
}

function ChannelGroup({ contact, onSaved }: ContactSettingsProps) {
  const save = useSaveContactSettings(
    (next: ChannelPref) => window.kivo.contactPayments.setChannelPref(contact.person_id, next),
    onSaved,
  )
  // Taken from the contact and not from the last pick, so the Select moves on only when the saved
  // contact comes back in. After a failed save it still shows the old value, with the error below.
  const value = channelPrefValueOf(contact)
  const { hint } = COPY.channels[value]
  // The last two lines are decided separately: a preference for which texts need asking first
  // brings up the texts already scheduled to these phones, and one for which emails do adds a note
  // about emails.
  return (
    <AboutBlock label={COPY.channel} error={save.error}>
      <Select
        aria-label={COPY.channel}
        value={value}
        options={CHANNEL_OPTIONS}
        disabled={save.busy}
        onChange={(next) => save.run(next)}
      />
      {hint && <AboutSub>{hint}</AboutSub>}
      {permitFor('text', { pref: value }).may === 'ask' && <ScheduledTexts phones={contact.phones} />}
      {permitFor('email', { pref: value }).may === 'ask' && <AboutSub>{COPY.emailsStay}</AboutSub>}
    </AboutBlock>
  )
}
