/*
 * Shows the people on a line and lets them be added, removed, or given ownership. One
 * `useLinePeople` result is handed down to the sharing switch, the add row and the person rows, so
 * an action started in one of them also holds back the others through the shared `busy`. Steps
 * that take people off first read what the line would be left with, ask if something would be
 * lost, and only then run the action.
 */
import { Button, Select } from 'antd'

import '#renderer/lineDialogs/lineDialog.css'
import './lineMembers.css'
import { useState } from 'react'

import { Box, ControlRow, Row } from '#renderer/lineDialogs/FormParts.tsx'
import type { LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import { lineOnlyRoleLabel } from '#shared/team/roles.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { XIcon } from '#ui/icons/icons.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { InviteToLine } from './InviteToLine.tsx'
import type { LinePerson } from './linePeople.ts'
import { lostKeyText, offLineQuestion } from './offLineQuestion.ts'
import { useLinePeople } from './useLinePeople.ts'

/**
 * Taken from the hook itself, so the parts below follow its shape without a second declaration.
 */
type Team = ReturnType<typeof useLinePeople>

/** Who is on a line. Anybody may look; the service refuses changes by those who may not make them. */
export function LineMembersModal({ line, onClose, onChanged }: LineModalProps) {
  const team = useLinePeople({ line, onChanged })
  // Data wins over a failure: once there is a list it stays on screen even if `failed` is set. The
  // error shows only without data, and the skeleton only when there is neither.
  const { data, failed, reload } = team.team
  return (
    <Dialog
      title={
        <>
          Team Members
          <span className="kivo-text-quiet kivo-line-dialog__line">
            {dots(line.display_name, formatPhone(line.telnyx_number))}
          </span>
        </>
      }
      width={460}
      centered
      onClose={onClose}
    >
      <div className="kivo-dialog__scroll">
        {data ? (
          <Fields>
            {team.hasTeam && <Sharing team={team} />}
            {!team.shared && (
              <>
                {team.others.length > 0 && <AddPerson team={team} />}
                <InviteToLine line={line} othersLeft={team.others.length > 0} onClose={onClose} />
              </>
            )}
            {team.people.length === 0 && <p>No members assigned</p>}
            <ul className="kivo-line-members" aria-label="Team Members">
              {team.people.map((person) => (
                <PersonRow key={person.ids[0]} person={person} team={team} />
              ))}
            </ul>
          </Fields>
        ) : failed ? (
          <LoadError what="members" title="Failed to load members" onRetry={reload} />
        ) : (
          <SkeletonList rows={3} />
        )}
      </div>
    </Dialog>
  )
}

/**
 * Turning sharing on runs at once, as it takes nobody off. Turning it off leaves only the owner,
 * so it goes through `change` and may ask first.
 */
function Sharing({ team }: { team: Team }) {
  const { shared, owner, people, busy, share } = team
  const confirm = useConfirm()
  // Restricting it would leave a line that nobody is on.
  const stuck = shared && !owner

  async function change(on: boolean) {
    if (on) return share.run(on)
    // Everyone but the owner would go, so the situation is read without them. The switch is
    // disabled for a shared line without an owner, which is why there is an owner to name in the
    // texts below.
    const left = await team.readWithout(people.filter((one) => one !== owner))
    // Each entry is a sentence or something falsy, and the filter keeps the sentences. With two
    // losses the question shows both, joined by a space; with none the list is empty and no
    // question is needed.
    const losses = [
      left.stays !== 'someone' && `${owner?.name} has no device that rings now, so its calls may then reach nobody.`,
      lostKeyText(left, 'this line', 'the others', 'one of their computers'),
    ].filter((text) => !!text)
    const question = {
      title: `Restrict this line to ${owner?.name}?`,
      text: losses.join(' '),
      confirmLabel: 'Restrict it',
      cancelLabel: 'Keep it shared',
    }
    // The order matters: an empty list skips the dialog altogether, and otherwise the action waits
    // for a yes. Keeping the line shared changes nothing.
    if (losses.length === 0 || (await confirm(question))) share.run(on)
  }
  return (
    <Box on={shared}>
      <ControlRow title="Shared line" note="All team members can use this number">
        <BusySwitch
          aria-label="Shared line"
          checked={shared}
          loading={share.busy}
          disabled={busy || stuck}
          onChange={(on) => void change(on)}
        />
      </ControlRow>
      {stuck && <Hint>Nobody owns this line, so it can’t be restricted to its owner. Remove people one by one.</Hint>}
    </Box>
  )
}

function AddPerson({ team: { others, busy, add } }: { team: Team }) {
  // Holds the picked `user_id`, and may outlast the option it came from. It is therefore not used
  // directly but checked against the current options below.
  const [chosen, setChosen] = useState<string | null>(null)
  // Falls back to the email for people without a name. The search looks at this label, so it finds
  // people by the text that is shown. Once the added person leaves `others`, their option goes too
  // and the field empties without a reset.
  const options = others.map(({ user_id, name, email }) => ({ value: user_id, label: name || email }))
  // Someone who was added elsewhere meanwhile is no longer offered.
  const userId = options.some(({ value }) => value === chosen) ? chosen : null
  return (
    <Row>
      <Select
        className="kivo-line-members__choice"
        aria-label="Add a team member"
        placeholder="Add a team member..."
        showSearch={{ optionFilterProp: 'label' }}
        options={options}
        value={userId}
        onChange={(next: string) => setChosen(next)}
      />
      <Button
        type="primary"
        disabled={!userId || (busy && !add.busy)}
        loading={add.busy}
        onClick={() => userId && add.run(userId)}
      >
        Add
      </Button>
    </Row>
  )
}

/**
 * One person with the controls that fit them: a remove button for those who don't own the line,
 * and a menu for the owner, who can hand the line over and, if it is the viewer's own row, leave
 * it.
 */
function PersonRow({ person, team }: { person: LinePerson; team: Team }) {
  const { name, email, role, isMe } = person
  // Compares objects, not ids, so `owner` has to be one of the very objects in `team.people`. A
  // copy would make the owner look like anyone else and offer the remove button.
  const isOwner = person === team.owner
  // The other people on this line, unlike `team.others`, who are in the practice but not on it. If
  // it is empty, neither the button nor the menu appears, so the last person can't be taken off
  // here.
  const others = team.people.filter((one) => one !== person)
  const confirm = useConfirm()

  // Serves both removing and leaving; the caller passes the action, and the question adapts
  // through `isMe`. If `offLineQuestion` gives nothing to ask, the action runs straight away.
  async function takeOff(action: Team['remove']) {
    const question = offLineQuestion({ name, isMe, ...(await team.readWithout([person])) })
    if (!question || (await confirm(question))) action.run(person)
  }
  return (
    <li className="kivo-line-members__person">
      <Avatar name={name} tone="soft" />
      <span className="kivo-line-members__name">
        <strong>{name}</strong>
        {email && <small>{email}</small>}
      </span>
      {role !== 'member' && (
        <span className="kivo-text-caption kivo-line-members__role">{lineOnlyRoleLabel(role)}</span>
      )}
      {/* The texts of a line that nobody is on can't be read by anyone. */}
      {!isOwner && others.length > 0 && (
        <ActionButton
          look="icon"
          aria-label={`Remove ${name}`}
          busy={team.busy}
          onClick={() => void takeOff(team.remove)}
        >
          <XIcon size={16} />
        </ActionButton>
      )}
      {isOwner && others.length > 0 && (
        <RowMenu
          label={`More actions for ${name}`}
          disabled={team.busy}
          items={[
            ...others.map((one) => ({ label: `Transfer to ${one.name}`, onSelect: () => team.handOver.run(one) })),
            isMe && 'divider',
            isMe && { label: 'Leave this line', danger: true, onSelect: () => void takeOff(team.leave) },
          ]}
        />
      )}
    </li>
  )
}
