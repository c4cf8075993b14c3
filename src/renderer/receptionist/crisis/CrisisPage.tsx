/*
 * Shows the crisis settings as a page where each change is sent as it is made, without a draft or
 * a save button. The page draws its controls from shown, while the test and the warning that
 * nobody is on call go by stored, which is what a real call would meet. Moving, removing and
 * adding people all end in setList, which sends the complete list. People who aren't admins see
 * the same settings with the controls disabled or left out.
 */
import { Select } from 'antd'

import './crisisPage.css'
import { useState } from 'react'

import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { NO_MOBILE } from '#renderer/receptionist/panel/transfer.ts'
import {
  MAX_CONTACTS,
  ringsOnCall,
  type CrisisConfig,
  type CrisisMode,
  type OnCallContact,
} from '#shared/calls/crisis.ts'
import { formatPhone, toE164Number } from '#shared/clients/phone.ts'
import type { AiTransferOptions } from '#shared/practice/receptionist.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { useKeepFocus } from '#ui/useReorder.ts'

import { CrisisUnread, type CrisisProps } from './CrisisChoice.tsx'
import { CrisisNotes } from './CrisisNotes.tsx'
import { CrisisTestResults } from './CrisisTestResults.tsx'
import { OnCallModal } from './OnCallModal.tsx'
import { RowButtons } from './RowButtons.tsx'
import type { CrisisTest, useCrisisTest } from './useCrisisTest.ts'

/**
 * The choices on offer, not a limit on what may be stored. The select builds its label from the
 * value, so a stored 40 reads "40 seconds" although it isn't in this list.
 */
const RING_SECONDS = [15, 20, 25, 30, 45, 60].map((value) => ({ value, label: `${value} seconds` }))

/**
 * The test comes from outside, so its last result can be older than the list. It is shown while it
 * runs, and afterwards as long as isAbout finds each stored name among those called. After a test
 * of Ann and Ben, removing Ben keeps the result in view, while adding Cleo hides it.
 */
export interface CrisisPageProps extends CrisisProps {
  test: ReturnType<typeof useCrisisTest>
  /** Null where they aren't known. */
  options: AiTransferOptions | null
  /** The line's own number. */
  lineNumber: string
}

/** Whether the test called those who are on call now. */
const isAbout = ({ names }: CrisisTest, stored: CrisisConfig | null): boolean =>
  !!stored && ringsOnCall(stored) && stored.oncall.every(({ name }) => names.includes(name))

/** Every change is sent at once. */
export function CrisisPage({ crisis, admin, test, options, lineNumber }: CrisisPageProps) {
  // shown is what the page displays, and stored is what the service has. Starting a test takes
  // stored and is disabled while saving, so it doesn't begin with a change still on its way.
  const { load, stored, shown, change, saving } = crisis
  const [adding, setAdding] = useState(false)
  // Has to stand above the early return, because hooks must run in the same order on each render.
  // That is why it copes with shown being null.
  const keepFocus = useKeepFocus(shown?.oncall)
  if (!shown) return <CrisisUnread {...load} />

  // These contacts have no row of their own. The list is keyed by user_id, or by the number for
  // someone outside Kivo, so two entries must not share one.
  const { oncall } = shown
  // Sends the whole list, in the order in which people are called. keepFocus comes first, while
  // the old rows are still on the page.
  function setList(list: OnCallContact[]) {
    keepFocus()
    change({ oncall: list })
  }

  return (
    <>
      <Hint>The AI always stays on the line and gives the caller 988.</Hint>
      <CrisisNotes testNumber={load.data?.lifeline_stand_in === true} />
      <Labelled label="Then">
        <RadioCardGroup<CrisisMode>
          aria-label="Then"
          options={[
            {
              value: '988_only',
              label: 'Alert you',
              description: 'You get an alert right away. The AI keeps helping the caller.',
              disabled: !admin,
            },
            {
              value: 'oncall_then_988',
              label: 'Call your on-call people first',
              description: 'In order. If no one answers, the caller is connected to 988.',
              disabled: !admin,
            },
          ]}
          value={shown.mode}
          onChange={(mode) => change({ mode })}
        />
      </Labelled>
      {shown.mode === 'oncall_then_988' && (
        <>
          {oncall.length === 0 && stored && !ringsOnCall(stored) && (
            <Banner>Nobody is on call now. A caller in crisis gets 988, and you get an alert.</Banner>
          )}
          {oncall.length > 0 && (
            <ol className="kivo-crisis-page">
              {oncall.map((contact, place) => (
                <li key={contact.user_id ?? contact.number} className="kivo-flow-row">
                  <span>{place + 1}</span>
                  <Avatar name={contact.name} size={28} tone="soft" />
                  <div className="kivo-text-quiet kivo-crisis-page__words">
                    <strong>{contact.name}</strong>
                    <Reached contact={contact} options={options} />
                  </div>
                  {admin && <RowButtons list={oncall} place={place} onChange={setList} />}
                </li>
              ))}
            </ol>
          )}
          {admin && oncall.length < MAX_CONTACTS && (
            <div>
              <ActionButton onClick={() => setAdding(true)}>
                <PlusIcon size={16} />
                Add someone (up to {MAX_CONTACTS})
              </ActionButton>
            </div>
          )}
          <ControlRow title="Ring each person for">
            <Select
              aria-label="Ring each person for"
              disabled={!admin}
              options={RING_SECONDS}
              popupMatchSelectWidth={false}
              labelRender={({ value }) => `${value} seconds`}
              value={shown.ring_secs}
              onChange={(ring_secs) => change({ ring_secs })}
            />
          </ControlRow>
          {stored && ringsOnCall(stored) && (
            <div>
              <LinkButton
                disabled={!admin || saving || test.starting || test.isRunning}
                onClick={() => void test.start(stored)}
              >
                {test.starting || test.isRunning ? 'Calling each person…' : 'Test that each person can be reached'}
              </LinkButton>
            </div>
          )}
          <ErrorLine>{test.error}</ErrorLine>
          {test.test && (test.isRunning || isAbout(test.test, stored)) && (
            <CrisisTestResults test={test.test} onCheckAgain={test.checkAgain} />
          )}
        </>
      )}
      <Hint>Owners and admins are always alerted.</Hint>
      {adding && (
        <OnCallModal
          listed={oncall}
          people={options?.people ?? []}
          lineNumber={toE164Number(lineNumber)}
          onCancel={() => setAdding(false)}
          onAdd={(contact) => {
            setAdding(false)
            // The new contact goes to the end and is therefore called last.
            setList([...oncall, contact])
          }}
        />
      )}
    </>
  )
}

/**
 * Says how a contact is reached, or why they can't be. A contact without a user_id has a number of
 * their own, which is shown. For a member, the number isn't shown, just whether there is a mobile.
 */
function Reached({ contact, options }: { contact: OnCallContact; options: AiTransferOptions | null }) {
  if (!contact.user_id) return <p>{formatPhone(contact.number)}</p>
  const person = options?.people.find(({ user_id }) => user_id === contact.user_id)
  // Where the options aren't known, a missing person proves nothing, so the line says "Mobile" and
  // gives no warning. With options, someone who is found without a mobile gets one warning, and
  // someone who isn't found gets the other.
  if (!options || person?.has_mobile) return <p>Mobile</p>
  return <p className="kivo-text-warning">{person ? NO_MOBILE : 'Left your practice, so nobody rings them'}</p>
}
