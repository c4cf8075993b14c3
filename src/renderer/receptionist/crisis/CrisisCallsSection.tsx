/*
 * Shows the crisis settings as a form over a draft, with one save button for the whole. Edits in
 * the contact list and the ring time travel up through change into the draft, and the errors come
 * back down by the place of each contact. The test block works on the stored settings instead, so
 * it is held back while the draft has unsaved changes.
 */
import './crisisCalls.css'
import { Button, Input, InputNumber } from 'antd'
import { useState } from 'react'

import { Box } from '#renderer/lineDialogs/FormParts.tsx'
import {
  CONTACT_NAME_MAX,
  contactNumber,
  contactNumberText,
  MAX_CONTACTS,
  MAX_RING_SECS,
  MIN_RING_SECS,
  ringsOnCall,
  type ContactErrors,
  type CrisisConfig,
  type CrisisMode,
} from '#shared/calls/crisis.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PhoneIcon, PlusIcon } from '#ui/icons/icons.ts'
import { PhoneField } from '#ui/PhoneField.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { useKeepFocus } from '#ui/useReorder.ts'

import { CrisisUnread } from './CrisisChoice.tsx'
import { CrisisNotes } from './CrisisNotes.tsx'
import { CrisisTestResults } from './CrisisTestResults.tsx'
import { RowButtons } from './RowButtons.tsx'
import { withBlank, type Draft, type DraftContact, type DraftedCrisis } from './useCrisisDraft.ts'
import { useCrisisTest } from './useCrisisTest.ts'

/**
 * The step of the field's arrows, not a limit on the value. Someone can still type a number of
 * seconds between two steps, and precision 0 keeps it whole.
 */
const RING_STEP = 5

/** Edits a draft of the crisis settings, which is checked and saved whole. */
export function CrisisCallsSection({ crisis, lineId }: { crisis: DraftedCrisis; lineId: string }) {
  // stored is what the service has and draft is what this form shows. Both matter below: the test
  // block appears if the draft is set to call contacts, but also if the stored settings still do.
  // After a switch to 988 only that hasn't been saved, the block therefore stays in view, with its
  // button disabled.
  const { load, stored, draft, errors, change, save, unsaved } = crisis
  // Without a draft there is nothing to edit yet, so the loading state or the failure of the load
  // takes the form's place.
  if (!draft) return <CrisisUnread {...load} />

  // Switching to on-call with an empty list also adds one blank contact, so there is a row to fill
  // in. Both fields go in a single change. A list that already has contacts is left alone, so
  // switching to 988 only and back keeps them.
  const setMode = (mode: CrisisMode) =>
    change({ mode, ...(mode === 'oncall_then_988' && !draft.oncall.length && { oncall: withBlank([]) }) })
  // A row at fault stays in view, or nobody would know why nothing is saved.
  const hasListErrors = !!errors.ring || errors.contacts.some(({ name, number }) => name || number)

  return (
    <div className="kivo-crisis-calls">
      <Hint>
        If a caller is in crisis, the AI gives the 988 Suicide & Crisis Lifeline. You can also have Kivo connect them to
        an on-call clinician first.
      </Hint>
      <CrisisNotes testNumber={load.data?.lifeline_stand_in === true} />
      <Labelled label="When a caller is in crisis">
        <RadioCardGroup<CrisisMode>
          aria-label="When a caller is in crisis"
          options={[
            {
              value: '988_only',
              label: '988 only (default)',
              description: 'The AI gives the caller the 988 Suicide & Crisis Lifeline number.',
            },
            {
              value: 'oncall_then_988',
              label: 'On-call clinician, then 988',
              description: 'Kivo calls your on-call contacts first. If nobody connects, the caller goes to 988.',
            },
          ]}
          value={draft.mode}
          onChange={setMode}
        />
      </Labelled>
      {(draft.mode === 'oncall_then_988' || hasListErrors) && (
        <OnCallList draft={draft} errors={errors} onChange={change} />
      )}
      <ErrorLine>{errors.form}</ErrorLine>
      <ErrorLine>{crisis.error}</ErrorLine>
      <div className="kivo-flow-row">
        <Button type="primary" loading={crisis.saving} disabled={!unsaved} onClick={() => void save()}>
          Save crisis settings
        </Button>
        <span role="status">{unsaved ? 'Unsaved changes' : crisis.saved && 'Saved'}</span>
      </div>
      {(draft.mode === 'oncall_then_988' || (stored && ringsOnCall(stored))) && (
        <TestBlock lineId={lineId} stored={stored} unsaved={unsaved} />
      )}
    </div>
  )
}

/**
 * errors.contacts runs parallel to draft.oncall: the entry at place 1 belongs to the second
 * contact. onChange takes just the fields that differ, such as oncall or ring_secs.
 */
interface OnCallListProps {
  draft: Draft
  errors: { contacts: readonly ContactErrors[]; ring?: string }
  onChange: (fields: Partial<Draft>) => void
}

function OnCallList({ draft, errors, onChange }: OnCallListProps) {
  // ring_secs can be null, because the number field reports null when it is emptied.
  const { oncall, ring_secs } = draft
  // Uses >= so that a list that is already longer than the maximum can't grow either.
  const isFull = oncall.length >= MAX_CONTACTS
  const keepFocus = useKeepFocus(oncall)
  // Finds the contact by its row, not by its name or number, which change with typing and may be
  // the same in two blank contacts. The row is also the key of the list item, so the fields keep
  // their state when contacts are moved.
  const setContact = (changed: DraftContact) =>
    onChange({ oncall: oncall.map((contact) => (contact.row === changed.row ? changed : contact)) })
  return (
    <>
      <Labelled label="On-call contacts">
        <Hint>Kivo tries them in this order, starting with 1.</Hint>
        <ol className="kivo-crisis-calls__list">
          {oncall.map((contact, place) => (
            <li key={contact.row}>
              <div className="kivo-flow-row">
                <span>{place + 1}</span>
                <ContactFields
                  contact={contact}
                  label={`Contact ${place + 1}`}
                  errors={errors.contacts[place] ?? {}}
                  onChange={setContact}
                />
                <RowButtons
                  list={oncall}
                  place={place}
                  onChange={(list) => {
                    // Comes before the change, while the rows still stand in their old order.
                    keepFocus()
                    onChange({ oncall: list })
                  }}
                />
              </div>
              {[errors.contacts[place]?.name, errors.contacts[place]?.number].map(
                (error) => error && <ErrorLine key={error}>{error}</ErrorLine>,
              )}
            </li>
          ))}
        </ol>
      </Labelled>
      <div className="kivo-flow-row">
        <Button icon={<PlusIcon size={14} />} disabled={isFull} onClick={() => onChange({ oncall: withBlank(oncall) })}>
          Add contact
        </Button>
        <Hint>{isFull ? `That’s the most (${MAX_CONTACTS}).` : `Up to ${MAX_CONTACTS}.`}</Hint>
      </div>
      <Labelled label="Ring time per contact">
        <div className="kivo-flow-row">
          <InputNumber<number>
            aria-label="Ring time per contact, in seconds"
            min={MIN_RING_SECS}
            max={MAX_RING_SECS}
            step={RING_STEP}
            precision={0}
            status={errors.ring ? 'error' : ''}
            value={ring_secs}
            onChange={(seconds) => onChange({ ring_secs: seconds })}
          />
          <Hint>
            seconds ({MIN_RING_SECS}–{MAX_RING_SECS}) before Kivo tries the next contact
          </Hint>
        </div>
        <ErrorLine>{errors.ring}</ErrorLine>
      </Labelled>
      <Box>
        <div>
          <strong>What happens</strong>
          <Hint>
            Kivo calls each contact in order. They must press 1 to connect. If nobody connects, the caller is
            transferred to 988. The caller is never hung up on.
          </Hint>
        </div>
      </Box>
    </>
  )
}

/**
 * onChange gets the whole contact with the edit applied, since the list replaces the contact as
 * one piece.
 */
interface ContactFieldsProps {
  contact: DraftContact
  /**
   * Put before the name of each field for screen readers: "Contact 2" gives "Contact 2 name" and
   * "Contact 2 phone number".
   */
  label: string
  errors: ContactErrors
  onChange: (contact: DraftContact) => void
}

/**
 * Edits one contact. The phone field shows the raw text in typing while someone types, and the
 * draft gets the number made from it. On blur typing goes back to null, and the field shows the
 * number from the draft again. A contact with a user_id has two disabled fields instead, so
 * nothing here can change it.
 */
function ContactFields({ contact, label, errors, onChange }: ContactFieldsProps) {
  /** The number as it is being typed. */
  const [typing, setTyping] = useState<string | null>(null)

  // Spreads the contact first, so its row survives the edit and setContact can still find it.
  const edit = (fields: Partial<DraftContact>) => onChange({ ...contact, ...fields })

  // Put on call in the practice build. The service rings the mobile that this person has added in Kivo.
  if (contact.user_id) {
    return (
      <>
        <Input aria-label={`${label} name`} disabled value={contact.name} />
        <Input aria-label={`${label} phone number`} disabled value="Mobile" />
      </>
    )
  }

  return (
    <>
      <Input
        aria-label={`${label} name`}
        placeholder="Name, e.g. Dr. Rivera"
        maxLength={CONTACT_NAME_MAX}
        status={errors.name ? 'error' : ''}
        value={contact.name}
        onChange={({ target }) => edit({ name: target.value })}
      />
      <PhoneField
        aria-label={`${label} phone number`}
        placeholder="Phone, e.g. (555) 123-4567"
        status={errors.number ? 'error' : ''}
        suffix={<PhoneIcon size={14} />}
        value={typing ?? contactNumberText(contact.number)}
        onBlur={() => setTyping(null)}
        onChange={(text) => {
          // Both are needed: without the raw text, the field would be rewritten from the parsed
          // number during typing.
          setTyping(text)
          edit({ number: contactNumber(text) })
        }}
      />
    </>
  )
}

interface TestBlockProps {
  lineId: string
  stored: CrisisConfig | null
  unsaved: boolean
}

/**
 * Calls the stored contacts for a test, after a question that lists them. The run itself, its
 * state and its error belong to useCrisisTest, which is tied to the line.
 */
function TestBlock({ lineId, stored, unsaved }: TestBlockProps) {
  const confirm = useConfirm()
  const { test, isRunning, starting, error, start, checkAgain } = useCrisisTest(lineId)

  // Asks with the contacts that are about to be rung. The title has no number for one contact
  // ("Call your on-call contact now?") and has one for three ("Call your 3 on-call contacts
  // now?"). A contact without a number is listed with "their mobile".
  async function send(config: CrisisConfig) {
    const { oncall } = config
    await confirm({
      title: `Call your ${oncall.length === 1 ? 'on-call contact' : `${oncall.length} on-call contacts`} now?`,
      text: (
        <>
          These phones will ring, one after another:
          <ol>
            {oncall.map(({ name, number }) => (
              <li key={`${name} ${number}`}>
                {name}, {number ? formatPhone(number) : 'their mobile'}
              </li>
            ))}
          </ol>
          Each person hears that it’s a test with no caller waiting, and is asked to press 1. 988 is not called.
        </>
      ),
      confirmLabel: 'Call them now',
      // The start is handed to the dialog as its run, not called after the await, so the result of
      // confirm isn't needed here.
      run: () => start(config),
    })
  }

  // Unsaved changes rule out a test, because it would ring the stored contacts and not those in
  // view. The check of stored also lets the click handler pass it on as a config that isn't null.
  // starting isn't part of this: the button is loading meanwhile, and antd ignores clicks on a
  // loading button.
  const canTest = !!stored && ringsOnCall(stored) && !unsaved && !isRunning
  return (
    <Labelled label="Test it">
      <Hint>
        Kivo calls each saved contact now and asks them to press 1. Their phones will really ring, so let them know
        first. 988 is not called in a test.
      </Hint>
      <div>
        <Button
          icon={<PhoneIcon size={14} />}
          loading={starting}
          disabled={!canTest}
          onClick={() => canTest && void send(stored)}
        >
          {isRunning ? 'Testing…' : 'Send test'}
        </Button>
      </div>
      {unsaved && <Hint>Save your changes first. The test calls the saved contacts.</Hint>}
      <ErrorLine>{error}</ErrorLine>
      {test && <CrisisTestResults test={test} onCheckAgain={checkAgain} />}
    </Labelled>
  )
}
