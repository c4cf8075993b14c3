/*
 * A form for a new channel: its name, who can see it and, for a private one, the people invited.
 * Its local state feeds a single action that calls the bridge and passes the answer to onCreated.
 * The dialog doesn't close itself after that: the parent has to take it away.
 */
import './createChannelDialog.css'
import { Input, Select } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { MAX_CHANNEL_NAME } from '#shared/team/teamChat.ts'
import type { LineChannel } from '#shared/team/teamMessages.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { HashIcon, LockIcon } from '#ui/icons/icons.ts'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import type { TeamMember } from './useTeamMembers.ts'

interface CreateChannelDialogProps {
  members: readonly TeamMember[]
  onClose: () => void
  /**
   * Gets three fields of the new channel, so a caller that needs a full LineChannel has to fill in
   * the rest.
   */
  onCreated: (channel: Pick<LineChannel, 'id' | 'name' | 'visibility'>) => void
}

export function CreateChannelDialog({ members, onClose, onCreated }: CreateChannelDialogProps) {
  const [name, setName] = useState('')
  const [visibility, setVisibility] = useState<'general' | 'private'>('general')
  // Holds the userId of the people picked, since that is the value given to the options below.
  const [chosen, setChosen] = useState<string[]>([])
  const isPrivate = visibility === 'private'
  // The name is trimmed, so " Billing " is created as "Billing". The members key is present for a
  // private channel alone; a general one is sent with nothing but its visibility.
  const create = useAction(
    () =>
      window.kivo.teamMessages.createChannel(name.trim(), { visibility, ...(isPrivate ? { members: chosen } : {}) }),
    {
      check: ['teamChat'],
      failure: 'Failed to create channel',
      onDone: onCreated,
    },
  )
  // A name of mere spaces counts as empty. A private channel also needs at least one person
  // chosen, while for a general one the choice doesn't matter.
  const isReady = name.trim() !== '' && (!isPrivate || chosen.length > 0)
  return (
    <Dialog
      title="New Channel"
      width={440}
      busy={create.busy}
      action={{ label: 'Create', disabled: !isReady, onClick: create.run }}
      onClose={onClose}
    >
      <div className="kivo-create-channel-dialog">
        <p>Create a channel for your team to communicate.</p>
        <Field label="Name" required>
          {(control) => (
            <Input
              {...control}
              autoFocus
              prefix={isPrivate ? <LockIcon size={14} /> : <HashIcon size={14} />}
              placeholder="e.g. Billing, Front Desk, Holidays"
              maxLength={MAX_CHANNEL_NAME}
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
          )}
        </Field>
        <RadioCardGroup
          aria-label="Visibility"
          value={visibility}
          onChange={(next) => {
            setVisibility(next)
            // Without this, people picked earlier would be back in the field after a switch to
            // general and then to private again.
            if (next === 'general') setChosen([])
          }}
          options={[
            { value: 'general', label: 'General', description: 'Everyone in the practice can see and post' },
            { value: 'private', label: 'Private', description: 'Only invited members can see and post' },
          ]}
        />
        {isPrivate && (
          <Field label="Members" hint="You will be added automatically as the creator.">
            {(control) => (
              <Select
                {...control}
                mode="multiple"
                optionFilterProp="label"
                placeholder="Select members..."
                value={chosen}
                onChange={setChosen}
                options={members.map(({ userId: value, name: label }) => ({ value, label }))}
              />
            )}
          </Field>
        )}
      </div>
    </Dialog>
  )
}
