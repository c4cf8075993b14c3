/*
 * Draws the practice's forms as a table in which a whole row opens its form, while Share and a
 * menu of further actions sit in the last cell. The table holds no state: each action hands the
 * row's form back to the caller through a callback. Where a form is used and whom it goes to are
 * worked out by the formSharing helpers. Because the row itself reacts to clicks and keys, events
 * from the controls inside it have to be kept apart from its own.
 */
import { goesTo, lostRecipients, whereUsed } from '#renderer/formspec/edit/formSharing.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FormIcon, GlobeIcon, LinkIcon, PacketIcon, PencilIcon } from '#ui/icons/icons.ts'
import { onActivateKey } from '#ui/onActivateKey.ts'
import { Table } from '#ui/page/Table.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

/**
 * Keyed by the kind that whereUsed returns, so a new kind needs an icon here too.
 */
const USE_ICON = { draft: PencilIcon, website: GlobeIcon, packets: PacketIcon, link: LinkIcon }

/**
 * Callbacks for one row. They get the whole form, so the caller can use its name or state without
 * a lookup.
 */
export interface FormActions {
  onOpen: (form: FormRow) => void
  onShare: (form: FormRow) => void
  onDuplicate: (form: FormRow) => void
  onUnpublish: (form: FormRow) => void
  onDelete: (form: FormRow) => void
}

export function FormsTable({ forms, ...actions }: FormActions & { forms: FormRow[] }) {
  return (
    <Table
      className="kivo-my-forms__table"
      label="Forms"
      columns={['Form', 'Where it’s used', 'This month', 'Goes to', { spoken: 'Actions' }]}
    >
      {forms.map((form) => (
        <FormTableRow key={form.form_id} form={form} {...actions} />
      ))}
    </Table>
  )
}

/**
 * A dash means there is nothing to count: the number is null, or a draft has had none. A live form
 * with 0 shows 0, and a draft with 3 from earlier this month still shows 3.
 */
function monthText({ submissions_this_month: count, is_enabled }: FormRow): string {
  return count === null || (count === 0 && !is_enabled) ? '—' : String(count)
}

function FormTableRow({ form, onOpen, onShare, onDuplicate, onUnpublish, onDelete }: FormActions & { form: FormRow }) {
  const use = whereUsed(form)
  // Capitalised because JSX takes a lower-case tag for an HTML element.
  const UseIcon = USE_ICON[use.kind]
  const open = () => onOpen(form)
  // The row passes on only keys pressed while it has the focus itself. Without that test, Enter on
  // Share would bubble up and open the form as well.
  const openWithKey = onActivateKey(open)
  // Lost recipients are marked on live forms only. The recipients' tooltip takes the name, else
  // the email, and skips whoever has neither, since flatMap drops the empty array.
  return (
    <tr
      tabIndex={0}
      aria-label={form.is_enabled ? form.name : `${form.name}, draft`}
      onClick={open}
      onKeyDown={(event) => event.target === event.currentTarget && openWithKey(event)}
    >
      <td>
        <span className="kivo-my-forms__name">
          <FormIcon size={18} />
          <span className="kivo-text-cut kivo-my-forms__text" title={form.name}>
            {form.name}
          </span>
          {!form.is_enabled && <StatusTag tone="muted">Draft</StatusTag>}
        </span>
      </td>
      <td>
        <span className="kivo-my-forms__use">
          <UseIcon size={16} />
          <span className="kivo-text-cut kivo-my-forms__text" title={use.text}>
            {use.text}
          </span>
        </span>
      </td>
      <td>{monthText(form)}</td>
      <td>
        <span
          className="kivo-text-cut kivo-my-forms__text"
          data-lost={form.is_enabled && lostRecipients(form)}
          title={form.recipients.flatMap(({ name, email }) => name ?? email ?? []).join(', ')}
        >
          {goesTo(form)}
        </span>
      </td>
      <td>
        {/* A press here is no press on the row, and neither is one in the menu, which React passes on from its portal. */}
        <span className="kivo-my-forms__actions" onClick={(event) => event.stopPropagation()}>
          <ActionButton onClick={() => onShare(form)}>
            <LinkIcon size={16} />
            Share
          </ActionButton>
          <RowMenu
            label={`More for ${form.name}`}
            items={[
              { label: 'Edit', onSelect: open },
              { label: 'Duplicate', onSelect: () => onDuplicate(form) },
              form.is_enabled && { label: 'Unpublish', onSelect: () => onUnpublish(form) },
              'divider',
              { label: 'Delete', danger: true, onSelect: () => onDelete(form) },
            ]}
          />
        </span>
      </td>
    </tr>
  )
}
