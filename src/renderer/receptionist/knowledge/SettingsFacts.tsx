/*
 * Shows name, phone, hours and address as they stand in the practice's settings, and lets an
 * editor choose how much of the address callers hear. The first three can't be changed here;
 * onOpenDetails leads to where they can. The address row loads the chosen mode, splits the address
 * by it with addressSegments, and marks each piece as shared or private. A new choice is saved
 * through usePatched, which works on the same loaded value.
 */
import './settingsFacts.css'
import { Select } from 'antd'

import { UnreadRow } from '#renderer/account/settings/UnreadRow.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { ClientLocation } from '#shared/ipcChannels/core.ts'
import type { KnowledgeFromSettings } from '#shared/practice/receptionist.ts'
import { EyeIcon, EyeOffIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { ADDRESS_NOTES, addressLabel, addressSegments, addressText, displayParts } from './addressSegments.ts'

const CLIENT_LOCATION_OPTIONS = [
  { value: 'full', label: 'Full address' },
  { value: 'city_state', label: 'City and state' },
  { value: 'virtual', label: 'No address (virtual only)' },
] as const

/**
 * The rows use || and not ??, so an empty string shows this too, like null and undefined.
 */
const NOT_SET = 'Not set'

interface SettingsFactsProps {
  facts: KnowledgeFromSettings
  canEdit: boolean
  /**
   * Null clears the message, as happens before each new choice.
   */
  onError: (text: string | null) => void
  onOpenDetails: () => void
}

/** What the AI takes from the practice's settings, and how much of the address callers hear. */
export function SettingsFacts({ facts, onOpenDetails, ...address }: SettingsFactsProps) {
  // Here address is not the address itself but the remaining props, canEdit and onError, which go
  // on to AddressRow.
  return (
    <SettingsSection title="From your practice settings">
      <SettingsRow label="Name" value={facts.practice_name || NOT_SET} />
      <SettingsRow label="Phone" value={formatPhone(facts.phone) || NOT_SET} />
      <SettingsRow label="Hours" value={facts.hours || NOT_SET} />
      <AddressRow facts={facts} {...address} />
      {address.canEdit && (
        <SettingsRow label={<LinkButton onClick={onOpenDetails}>Change in Practice details</LinkButton>} />
      )}
    </SettingsSection>
  )
}

function AddressRow({ facts, canEdit, onError }: Omit<SettingsFactsProps, 'onOpenDetails'>) {
  const saved = useSaved()
  const load = useLoad({ key: ['receptionist', 'clientLocation'], load: () => window.kivo.clientLocation.get() })
  // Lets usePatched read and write the value that useLoad holds, so there is no second copy to
  // keep in step. A null from the load is passed on as undefined.
  const { value: location, patch } = usePatched<ClientLocation>(
    {
      data: load.data ?? undefined,
      reload: load.reload,
      // The update may be a value or a function of the current one. A function is skipped while
      // there is no current value, which then stays as it is.
      set: (next) => load.set((current) => (typeof next === 'function' ? current && next(current) : next)),
    },
    async ({ mode }) => {
      // A change without a mode sends nothing. A successful answer is reduced to its settings; a
      // failed one is passed on whole, for usePatched to deal with.
      const answer = mode && (await window.kivo.clientLocation.save(mode))
      return answer?.ok ? answer.settings : answer
    },
    { failure: 'Couldn’t save. Check your connection and try again.', onFailed: onError },
  )

  // Without the choice, nobody can say what callers hear.
  if (load.data === undefined) return <UnreadRow label="Address" from={load} />
  // The read succeeded here but gave no choice, unlike undefined above. The address then shows as
  // plain text, with no control and no word on what is shared.
  if (!location) return <SettingsRow label="Address" value={facts.address || NOT_SET} />

  const { mode } = location
  // The raw text matters only when displayParts returns null.
  const segments = addressSegments(mode, displayParts(facts), addressText(facts))
  const note = ADDRESS_NOTES[mode]
  const Icon = note.icon === 'eye' ? EyeIcon : EyeOffIcon

  async function choose(next: ClientLocation['mode']) {
    // Takes away the message of an earlier failure before trying again. saved runs only if the
    // patch went through; a failure arrives through onFailed.
    onError(null)
    if (await patch({ mode: next })) saved()
  }

  // Sighted users tell shared from private parts by their styling. The paragraph therefore acts as
  // one image with a label that says it in words. The choice is locked unless both canEdit and the
  // loaded can_edit allow it.
  return (
    <SettingsRow
      label="Address"
      description={
        <div className="kivo-settings-facts">
          {segments.length > 0 ? (
            <p role="img" aria-label={addressLabel(mode, segments)}>
              {segments.map(({ text, shared }) => (
                <span key={text} className="kivo-settings-facts__part" data-shared={shared}>
                  {text}
                </span>
              ))}
            </p>
          ) : (
            <p>{NOT_SET}</p>
          )}
          <p className="kivo-settings-facts__note">
            <Icon size={14} />
            {note.text}
          </p>
        </div>
      }
      control={
        <Select
          className="kivo-settings-facts__choice"
          aria-label="What callers hear of the address"
          options={[...CLIENT_LOCATION_OPTIONS]}
          value={mode}
          disabled={!canEdit || !location.can_edit}
          onChange={(next) => void choose(next)}
        />
      }
    />
  )
}
