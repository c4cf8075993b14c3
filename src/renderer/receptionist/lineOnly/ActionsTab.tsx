/*
 * Edits the links the AI may send to callers and the team contacts for callback requests. It keeps
 * no copy of either list: both come from `record`, and an edit builds a new list and hands it to
 * `change`, so the inputs show an edit once the parent passes the new record down. Presets fill in
 * a new action and later supply its icon and hint, found by the action's type. Both lists are
 * drawn with `EntryCard`.
 */
import { Button, Input, Select, Switch } from 'antd'

import './assistant.css'
import type { ComponentType, ReactNode } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { Box } from '#renderer/lineDialogs/FormParts.tsx'
import type { LinkAction, TeamContact } from '#shared/practice/receptionist.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { DocumentIcon, GlobeIcon, LinkIcon, MapPinIcon, PlusIcon, SendIcon, TrashIcon } from '#ui/icons/icons.ts'

import type { TabProps } from './assistantRecord.ts'
import { LinkField, type SendableLink } from './LinkField.tsx'

/**
 * `name` and `description` are copied into a new action and can then be edited. `icon` and `hint`
 * aren't stored; they are looked up by `type` at render.
 */
interface ActionPreset {
  type: string
  icon: ComponentType<{ size?: number }>
  name: string
  description: string
  hint: string
}

/**
 * Doubles as the fallback for a type that has no preset. Its name is empty so that the new action
 * starts blank; the menu shows "Custom" instead.
 */
const CUSTOM: ActionPreset = { type: 'custom', icon: SendIcon, name: '', description: '', hint: 'URL to send' }

const ACTION_PRESETS: readonly ActionPreset[] = [
  {
    type: 'intake',
    icon: DocumentIcon,
    name: 'New Patient Intake',
    description: 'Send when a caller wants to become a new patient',
    hint: 'Intake form URL',
  },
  {
    type: 'scheduling',
    icon: LinkIcon,
    name: 'Schedule Appointment',
    description: 'Send when a caller wants to book on their own time',
    hint: 'Scheduling page URL',
  },
  {
    type: 'directions',
    icon: MapPinIcon,
    name: 'Office Directions',
    description: 'Send when a caller asks for directions',
    hint: 'Google Maps URL',
  },
  {
    type: 'website',
    icon: GlobeIcon,
    name: 'Website',
    description: 'Send when a caller wants to learn more',
    hint: 'Practice website URL',
  },
  CUSTOM,
]

/**
 * Gives undefined for an unknown type, so callers add `?? CUSTOM`.
 */
const presetOf = (type: string) => ACTION_PRESETS.find((preset) => preset.type === type)
/**
 * Built from the clock in milliseconds. Updates, removal and the React key all find an action by
 * this id.
 */
const newId = () => `action_${Date.now()}`

/**
 * Reads a link of unknown shape. The two flags are true only on an exact match: kind "bundle" for
 * `isPacket`, and a real `true` for `books`.
 */
function toLink(value: unknown): SendableLink {
  const { name, url, kind, has_scheduling } = recordOf(value)
  return { name: textOf(name), url: textOf(url), isPacket: kind === 'bundle', books: has_scheduling === true }
}

export function ActionsTab({ record, change }: TabProps) {
  const links = useLoad({
    key: ['receptionist', 'sendableLinks'],
    // An entry without an address leaves an empty `url` after `toLink` and is dropped, since there
    // would be nothing to send.
    load: async () => (await window.kivo.lines.listSendableLinks()).map(toLink).filter(({ url }) => url),
  })
  // The defaults cover missing lists, as in a record where neither has been filled in yet.
  const { actions = [], team_contacts: contacts = [] } = record
  // Passes the whole list, not the one edited entry, and clears `telnyx_assistant_id` in the same
  // change. `setContacts` does the same, so edits in this tab should go through these two.
  const setActions = (next: LinkAction[]) => change({ actions: next, telnyx_assistant_id: null })
  const setContacts = (next: TeamContact[]) => change({ team_contacts: next, telnyx_assistant_id: null })

  // The new action goes to the end, already switched on but with an empty link to fill in.
  function addAction({ type, name, description }: ActionPreset) {
    setActions([...actions, { id: newId(), name, description, type, url: '', enabled: true }])
  }
  // `fields` is spread last, so it replaces just the keys it names; the other actions pass through
  // as the same objects.
  const updateAction = (id: string, fields: Partial<LinkAction>) =>
    setActions(actions.map((action) => (action.id === id ? { ...action, ...fields } : action)))
  // Contacts have no id, so they are found by their place in the list. With three contacts, place
  // 1 changes the second and leaves the others alone.
  const updateContact = (place: number, fields: Partial<TeamContact>) =>
    setContacts(contacts.map((contact, at) => (at === place ? { ...contact, ...fields } : contact)))

  // The add menu's value is held at null, so it shows its placeholder again after a choice and the
  // same preset can be picked twice. Contact cards use their place as key; after a removal, the
  // later ones move up by one.
  return (
    <>
      <Labelled
        label="Sendable links"
        action={
          <Select<string | null>
            aria-label="Add action"
            placeholder="+ Add action"
            popupMatchSelectWidth={false}
            value={null}
            options={ACTION_PRESETS.map((preset) => ({
              value: preset.type,
              label: (
                <span className="kivo-assistant__option">
                  <preset.icon size={14} /> {preset.name || 'Custom'}
                </span>
              ),
            }))}
            onChange={(type) => addAction(presetOf(type ?? '') ?? CUSTOM)}
          />
        }
      >
        <Hint>Links the AI can offer to send callers by text or email</Hint>
        {links.failed && <Hint>Your forms couldn’t be loaded. You can still paste a link.</Hint>}
        {actions.length === 0 && <Hint>No actions configured</Hint>}
        {actions.map((action) => {
          // Falls back to the custom icon and hint, so an action with an unfamiliar stored type
          // can still be shown and edited.
          const { icon: Icon, hint } = presetOf(action.type) ?? CUSTOM
          // Binds the action's id, so the switch, the link field and the inputs below pass only
          // the keys they change.
          const set = (fields: Partial<LinkAction>) => updateAction(action.id, fields)
          return (
            <EntryCard
              key={action.id}
              icon={<Icon size={16} />}
              label="Action name"
              placeholder="Action name"
              value={action.name}
              onChange={(name) => set({ name })}
              onRemove={() => setActions(actions.filter(({ id }) => id !== action.id))}
              control={
                <Switch
                  aria-label={`Offer ${action.name || 'this link'}`}
                  checked={action.enabled}
                  onChange={(enabled) => set({ enabled })}
                />
              }
            >
              <LinkField action={action} links={links.data ?? []} hint={hint} onChange={set} />
              <Input
                aria-label="When to offer it"
                placeholder="When should the AI offer this?"
                value={action.description}
                onChange={({ target }) => set({ description: target.value })}
              />
            </EntryCard>
          )
        })}
      </Labelled>
      <Labelled
        label="Team callback routing"
        action={
          <Button
            size="small"
            icon={<PlusIcon size={14} />}
            onClick={() => setContacts([...contacts, { department: '', description: '', emails: [] }])}
          >
            Add
          </Button>
        }
      >
        <Hint>AI routes callback requests to the right department. Caller details are encrypted.</Hint>
        {contacts.map((contact, place) => (
          <EntryCard
            key={place}
            label="Department"
            placeholder="Department (e.g. Sales)"
            value={contact.department}
            onChange={(department) => updateContact(place, { department })}
            onRemove={() => setContacts(contacts.filter((_contact, at) => at !== place))}
          >
            <Input
              aria-label="When to route here"
              placeholder="When to route here (e.g. pricing, invoices)"
              value={contact.description}
              onChange={({ target }) => updateContact(place, { description: target.value })}
            />
            <Select
              aria-label="Team emails"
              mode="tags"
              open={false}
              suffixIcon={null}
              tokenSeparators={[',', ' ']}
              placeholder="Team email(s) to notify"
              value={contact.emails}
              onChange={(emails) => updateContact(place, { emails })}
            />
          </EntryCard>
        ))}
      </Labelled>
    </>
  )
}

/**
 * `icon` and `control` are optional because contact cards have neither. `control` sits between the
 * input and the remove button, and `children` go below that row.
 */
interface EntryCardProps {
  icon?: ReactNode
  /**
   * Names the input for screen readers and, in lower case, the remove button as long as `value` is
   * empty.
   */
  label: string
  placeholder: string
  /**
   * Held by the parent: the card shows this text and reports typing through `onChange`, storing
   * nothing itself.
   */
  value: string
  onChange: (value: string) => void
  onRemove: () => void
  control?: ReactNode
  children: ReactNode
}

/**
 * The remove button is named after the entry, so that several cards can be told apart: "Remove
 * Sales" for a department called Sales, "Remove department" while it is blank.
 */
function EntryCard({ icon, label, placeholder, value, onChange, onRemove, control, children }: EntryCardProps) {
  return (
    <Box>
      <div className="kivo-assistant__entry">
        {icon}
        <Input
          aria-label={label}
          placeholder={placeholder}
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
        {control}
        <ActionButton look="icon" aria-label={`Remove ${value || label.toLowerCase()}`} onClick={onRemove}>
          <TrashIcon size={16} />
        </ActionButton>
      </div>
      {children}
    </Box>
  )
}
