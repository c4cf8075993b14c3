/*
 * A dropdown that offers the forms a packet doesn't have yet. Its entries are worked out from the
 * props on each render, so a form added through onAdd leaves the menu once items includes it.
 */
import { Dropdown } from 'antd'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { questionsText } from '#renderer/forms/packets/packetWords.ts'
import type { PacketFormOption, PacketItem } from '#shared/forms/packets.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'

interface AddFormMenuProps {
  items: PacketItem[]
  forms: Load<PacketFormOption[]>
  onAdd: (formId: string) => void
}

function entriesOf({ items, forms: { data: forms, reload }, onAdd }: AddFormMenuProps) {
  // Without data the one entry is a retry, so the menu never opens empty.
  if (!forms)
    return [{ key: 'retry', label: 'Your forms couldn’t be loaded. Try again.', onClick: () => void reload() }]
  // With forms A, B and C and a packet holding B, this leaves A and C.
  const left = forms.filter((form) => items.every(({ form_id }) => form_id !== form.form_id))
  if (left.length === 0) {
    // Nothing left has two causes: all forms are used, or there are none to use.
    const label = forms.length > 0 ? 'Every form is already in this packet.' : 'No forms yet. Make one in My forms.'
    return [{ key: 'none', label, disabled: true }]
  }
  // Unpublishable forms stay visible but disabled, with the reason beside the name.
  return left.map(({ form_id, name, publishable, question_count }) => ({
    key: form_id,
    label: name,
    extra: publishable ? questionsText(question_count) : 'Publish it in My forms first',
    disabled: !publishable,
    onClick: () => onAdd(form_id),
  }))
}

export function AddFormMenu(props: AddFormMenuProps) {
  return (
    <Dropdown
      trigger={['click']}
      autoFocus
      destroyOnHidden
      menu={{
        items: entriesOf(props),
        className: 'kivo-packet-forms__menu',
        onClick: ({ domEvent }) => domEvent.preventDefault(),
      }}
    >
      <ActionButton aria-haspopup="menu">
        <PlusIcon size={16} />
        Add a form
      </ActionButton>
    </Dropdown>
  )
}
