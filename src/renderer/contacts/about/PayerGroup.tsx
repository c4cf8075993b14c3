/*
 * Shows who usually pays for a client and lets the user add, edit or remove that payer. The draft
 * from useEditor decides the view: without one there is a summary, with one a form. Edit copies
 * the saved payer into a draft of plain strings, and submit turns these back into a payer or puts
 * a problem into the draft. Saving a payer and removing one share the same action, so they also
 * share the busy state and the error.
 */
import { Input, Select } from 'antd'

import { PAYER_NAME_MAX, PAYER_RELATIONS, tidyPayer, type Payer } from '#shared/clients/contactPayments.ts'
import { normalizeEmail } from '#shared/clients/contacts.ts'
import { formatPhone, toE164Number } from '#shared/clients/phone.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'

import { AboutActions, AboutBlock, AboutForm, AboutSave, AboutSub } from './AboutBlock.tsx'
import { useEditor } from './useEditor.ts'
import { useSaveContactSettings, type ContactSettingsProps } from './useSaveContactSettings.ts'

const RELATION_OPTIONS = PAYER_RELATIONS.map((value) => ({ value }))

/**
 * Phone and email are strings here, as the inputs need, with an empty one standing for a missing
 * value.
 */
interface PayerDraft extends Pick<Payer, 'name' | 'relation'> {
  phone: string
  email: string
  /** Why the last Save was not sent. */
  problem?: string
}

/**
 * The relation starts as "Parent" for a new payer, so the select is never without a value.
 */
const draftOf = (payer: Payer | null): PayerDraft => ({
  name: payer?.name ?? '',
  relation: payer?.relation ?? 'Parent',
  phone: payer?.phone ?? '',
  email: payer?.email ?? '',
})

export function PayerGroup({ contact, onSaved }: ContactSettingsProps) {
  const payer = tidyPayer(contact.usually_paid_by)
  const { draft, setDraft, refocus, close } = useEditor<PayerDraft>()
  // Null removes the payer, after which the client is shown as paying.
  const save = useSaveContactSettings(
    (next: Payer | null) => window.kivo.contactPayments.setPayer(contact.person_id, next),
    (saved) => {
      onSaved(saved)
      close()
    },
  )

  if (!draft) {
    return (
      <AboutBlock label="Usually paid by">
        <p>{payer ? `${payer.name} (${payer.relation.toLowerCase()})` : 'The client pays'}</p>
        {payer && <AboutSub>{formatPhone(payer.phone) || payer.email}</AboutSub>}
        <AboutActions>
          <LinkButton autoFocus={refocus} onClick={() => setDraft(draftOf(payer))}>
            {payer ? 'Edit' : 'Add who usually pays'}
          </LinkButton>
        </AboutActions>
      </AboutBlock>
    )
  }

  const { name, relation, problem } = draft
  // The order matters: any edit wipes the old problem, but a problem passed in the change comes
  // last and so survives.
  const edit = (change: Partial<PayerDraft>) => setDraft({ ...draft, problem: '', ...change })
  const [typedPhone, typedEmail] = [draft.phone.trim(), draft.email.trim()]

  function submit() {
    // A saved number that wasn't touched goes back as it is, so editing just the name can't fail
    // on the number's format.
    const phone = typedPhone === payer?.phone ? typedPhone : toE164Number(typedPhone)
    const email = normalizeEmail(typedEmail)
    // Only filled fields are checked. If both are wrong, the phone is named first and the email on
    // the next Save.
    if (typedPhone && !phone) return edit({ problem: 'Check the mobile number.' })
    if (typedEmail && !email) return edit({ problem: 'Check the email address.' })
    // An empty phone or email is left out of the payer rather than sent as an empty string. Save
    // stays disabled until there is a name and at least one of the two.
    save.run({ name, relation, ...(phone && { phone }), ...(email && { email }) })
  }

  function cancel() {
    // Closing alone would leave the error of a failed save to greet the user when the form is
    // opened again.
    close()
    save.clear()
  }

  return (
    <AboutBlock label="Usually paid by" error={save.error}>
      <AboutForm onSubmit={submit}>
        <Input
          autoFocus
          aria-label="Payer name"
          placeholder="Name"
          maxLength={PAYER_NAME_MAX}
          value={name}
          onChange={({ target }) => edit({ name: target.value })}
        />
        <Select
          aria-label="Relation to the client"
          options={RELATION_OPTIONS}
          value={relation}
          onChange={(next) => edit({ relation: next })}
        />
        <PhoneField
          aria-label="Payer mobile"
          placeholder="Mobile"
          maxLength={32}
          value={draft.phone}
          onChange={(phone) => edit({ phone })}
        />
        <Input
          type="email"
          aria-label="Payer email"
          placeholder="Email"
          maxLength={254}
          value={draft.email}
          onChange={({ target }) => edit({ email: target.value })}
        />
        <ErrorLine>{problem}</ErrorLine>
        <AboutActions>
          {payer && (
            <LinkButton tone="urgent" disabled={save.busy} onClick={() => save.run(null)}>
              Remove
            </LinkButton>
          )}
          <LinkButton onClick={cancel}>Cancel</LinkButton>
          <AboutSave disabled={!name.trim() || !(typedPhone || typedEmail) || save.busy} />
        </AboutActions>
      </AboutForm>
    </AboutBlock>
  )
}
