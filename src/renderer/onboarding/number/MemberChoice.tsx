/*
 * Lets someone pick the owner of a line, further members and themselves. The choice lives with the
 * parent: each control reads people and hands a complete new LinePeople to onChange. The options
 * come from the practice's users, so a failed load shows a retry button and a running one shows a
 * loader in place of the controls. Both selects draw on the same options, and the second leaves
 * out the current owner.
 */
import './memberChoice.css'
import { Button, Checkbox, Select } from 'antd'
import type { ReactNode } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { PersonPlusIcon, ShieldIcon, TeamIcon } from '#ui/icons/icons.ts'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import { userLabel, type LinePeople } from './numberRules.ts'

export interface MemberChoiceProps {
  /**
   * The owner may also be among the others. With others kim and sam, making sam the owner changes
   * only owner: the second select then shows kim alone, and sam is back in it once another owner
   * is picked, unless the members were edited meanwhile. membersOf sends such a person once, as
   * the owner.
   */
  people: LinePeople
  onChange: (people: LinePeople) => void
  othersPlaceholder: string
  selfNote: string
}

/**
 * Makes the search look at the shown label. By default antd's Select compares the typed text with
 * the option's value, which is a user id here.
 */
const byLabel = { optionFilterProp: 'label' }

/** Chooses who uses a new line. */
export function MemberChoice({ people, onChange, othersPlaceholder, selfNote }: MemberChoiceProps) {
  // The failure is tested before the missing list. The other way round, a failure without users
  // would look like loading, and Retry would stay hidden.
  const { data: users, loading, failed, reload } = usePracticeUsers()
  if (failed)
    return (
      <p className="kivo-member-choice__state" role="alert">
        Failed to load team members.
        <Button size="small" onClick={() => void reload()}>
          Retry
        </Button>
      </p>
    )
  if (loading || !users)
    return (
      <p className="kivo-member-choice__state" role="status">
        <KivoLoader size={32} decorative />
        Loading team members...
      </p>
    )

  // A user without a name is listed by email address, and one with neither by user id, so an
  // option isn't left blank.
  const options = users.map(({ user_id: value }) => ({ value, label: userLabel(users, value) }))
  return (
    <div className="kivo-member-choice">
      <Panel icon={<ShieldIcon size={18} />} title="Line owner" note="Primary person responsible for this line">
        <Select
          aria-label="Line owner"
          placeholder="Select the person this line is for..."
          showSearch={byLabel}
          options={options}
          value={people.owner}
          onChange={(owner: string) => onChange({ ...people, owner })}
        />
      </Panel>
      {users.length > 1 && (
        <Panel
          icon={<PersonPlusIcon size={18} />}
          title={
            <>
              Additional members <span className="kivo-text-quiet">(optional)</span>
            </>
          }
          note="Team members who should also access this line"
        >
          <Select
            mode="multiple"
            aria-label="Additional members"
            placeholder={othersPlaceholder}
            showSearch={byLabel}
            options={options.filter(({ value }) => value !== people.owner)}
            value={people.others.filter((userId) => userId !== people.owner)}
            onChange={(others: string[]) => onChange({ ...people, others })}
          />
        </Panel>
      )}
      <Checkbox
        className="kivo-member-choice__self"
        checked={people.addSelf}
        onChange={({ target }) => onChange({ ...people, addSelf: target.checked })}
      >
        <span className="kivo-member-choice__title">
          <TeamIcon size={18} /> Also add me to this line
        </span>
        <span className="kivo-text-quiet">{selfNote}</span>
      </Checkbox>
    </div>
  )
}

/**
 * The heading isn't tied to the control inside, which is why the selects carry an aria-label of
 * their own. The title is a node so that it can hold the quiet "(optional)".
 */
const Panel = (props: { icon: ReactNode; title: ReactNode; note: string; children: ReactNode }) => (
  <section className="kivo-member-choice__panel">
    <h3 className="kivo-member-choice__title">
      {props.icon} {props.title}
    </h3>
    <p className="kivo-text-quiet">{props.note}</p>
    {props.children}
  </section>
)
