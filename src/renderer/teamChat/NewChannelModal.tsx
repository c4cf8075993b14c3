/*
 * Asks for the name of a new channel and who can see it, then creates it. The typed text is
 * cleaned on each render, and the cleaned name is what goes to the server and decides whether the
 * button works. A failure shows inside the dialog, which stays open with its fields, and a success
 * hands the new channel to the owner.
 */
import './newChannelModal.css'
import { Input, Select } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { MAX_CHANNEL_NAME, type TeamChannel, type TeamChatPerson } from '#shared/team/teamChat.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

/** "Front Desk!!" becomes "front-desk". */
const cleanName = (typed: string): string =>
  typed
    .trim()
    .toLowerCase()
    .replaceAll(/\s+/g, '-')
    .replaceAll(/[^a-z0-9_-]/g, '')
    .slice(0, MAX_CHANNEL_NAME)

export interface NewChannelModalProps {
  /** Everyone in the practice but the person who creates it. */
  people: readonly TeamChatPerson[]
  onClose: () => void
  /**
   * Nothing here closes the dialog after a success, so the owner has to do it when this is called.
   */
  onCreated: (channel: TeamChannel) => void
}

export function NewChannelModal({ people, onClose, onCreated }: NewChannelModalProps) {
  const [typed, setTyped] = useState('')
  const [visibility, setVisibility] = useState<TeamChannel['visibility']>('general')
  // Holds user ids. The picker shows and searches names, since each option has the id as value and
  // the name as label.
  const [members, setMembers] = useState<string[]>([])
  // The field keeps the text as typed. Spaces become dashes before other characters are dropped,
  // or "Front Desk" would end up as "frontdesk". Text such as "!!" leaves an empty name, which
  // disables the button.
  const name = cleanName(typed)
  const create = useAction(() => window.kivo.teamChat.createChannel(name, visibility, members), {
    check: ['teamChat'],
    inline: true,
    failure: 'Couldn’t create the channel',
    onDone: onCreated,
  })
  return (
    <Dialog
      title="New channel"
      width={440}
      busy={create.busy}
      error={create.error}
      action={{ label: 'Create channel', busyLabel: 'Creating…', disabled: !name, onClick: create.run }}
      onClose={onClose}
    >
      <div className="kivo-new-channel-modal">
        <Field label="Name">
          {(control) => (
            <Input
              {...control}
              autoFocus
              prefix="#"
              placeholder="front-desk"
              maxLength={MAX_CHANNEL_NAME}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
          )}
        </Field>
        <RadioCardGroup
          aria-label="Who can see it"
          value={visibility}
          onChange={setVisibility}
          options={[
            { value: 'general', label: 'Everyone at the practice' },
            { value: 'private', label: 'Private: only people you add' },
          ]}
        />
        {visibility === 'private' && (
          <Field label="Add people">
            {(control) => (
              <Select
                {...control}
                mode="multiple"
                optionFilterProp="label"
                placeholder="Add people"
                value={members}
                onChange={setMembers}
                options={people.map(({ id, name: label }) => ({ value: id, label }))}
              />
            )}
          </Field>
        )}
      </div>
    </Dialog>
  )
}
