/*
 * Picks the packet that the welcome message links to, and saves the choice at once. A stored
 * packet that isn’t among the options still gets a label through `withStored`, so the field can
 * show that something was picked.
 */
import { Select } from 'antd'

import { usePackets } from '#renderer/forms/packets/usePackets.ts'
import { Field } from '#ui/Field.tsx'
import { withStored } from '#ui/withStored.ts'

import type { BuiltinPartProps } from './builtinParts.ts'

export function PacketPicker({ builtin: { settings }, disabled, onChange }: BuiltinPartProps) {
  const packets = usePackets()
  const chosen = settings.bundle_id ?? null
  const options = (packets.data ?? []).map(({ bundle_id, name, enabled }) => ({
    value: bundle_id,
    label: enabled ? name : `${name} (off)`,
  }))
  // Only a loaded list can prove a packet deleted. While loading, or after a failed load without
  // data, the stored one is called “Your packet” and no error shows.
  const isGone = !!chosen && !!packets.data && options.every(({ value }) => value !== chosen)
  // Serves as placeholder and as the text of the empty dropdown, so a failed load isn’t mistaken
  // for having no packets.
  const without = packets.failed ? 'Your packets couldn’t load' : 'No packet yet'
  return (
    <Field
      label="Packet"
      error={isGone && 'This packet was deleted, and its link leads nowhere. Choose another.'}
      hint="The packet’s link goes to everyone who books a first visit. Make packets in Forms › Packets."
    >
      {(control) => (
        <Select
          {...control}
          disabled={disabled}
          loading={packets.loading}
          value={chosen}
          options={withStored(options, chosen, isGone ? 'A deleted packet' : 'Your packet')}
          placeholder={options.length > 0 ? 'Pick a packet' : without}
          notFoundContent={`${without}.`}
          onChange={(bundle_id) => void onChange({ key: 'welcome_packet', bundle_id })}
        />
      )}
    </Field>
  )
}
