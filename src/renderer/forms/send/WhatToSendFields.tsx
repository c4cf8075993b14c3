/*
 * Lets the user choose between a packet and a single form, then pick which one. The choice and its
 * lists live in the `choice` object from useWhatToSend; this component turns them into options, a
 * hint and messages. Packets or forms that can't be sent stay in the list but are disabled, with
 * the reason beside them. Each change is reported to the field errors under 'what' before it is
 * passed to `choice`.
 */
import { Select } from 'antd'
import { useId } from 'react'

import { formCountText, packetBlocker, questionsText } from '#renderer/forms/packets/packetWords.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { RetryIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import type { FieldErrors } from './useFieldErrors.ts'
import type { WhatChoice } from './useWhatToSend.ts'

/**
 * `as const` keeps the values as the literals 'packet' and 'form', which also serve as the keys of
 * SELECT_COPY.
 */
const KINDS = [
  { value: 'packet', label: 'A packet' },
  { value: 'form', label: 'One form' },
] as const

/**
 * `none` is shown only when loading has ended without failure and the list is empty. After a
 * failure the placeholder stays at `pick`, since an empty list then doesn't mean there is nothing.
 */
const SELECT_COPY = {
  packet: { label: 'Packet', loading: 'Loading packets…', pick: 'Pick a packet', none: 'No packets yet' },
  form: { label: 'Form', loading: 'Loading forms…', pick: 'Pick a published form', none: 'No forms yet' },
}

/**
 * Gives both kinds the same shape, so one Select can show either. `value` is the id handed to
 * `choice.choose`, and `note` is the small text beside the name.
 */
function optionsOf({ kind, packets, forms }: WhatChoice) {
  if (kind === 'form') {
    return forms.map(({ form_id, name, publishable, question_count }) => ({
      value: form_id,
      label: name,
      note: publishable ? questionsText(question_count) : 'Not published',
      disabled: !publishable,
    }))
  }
  // The blocker takes the place of the form count: an empty packet reads "Add a form first", one
  // with its link off "Turn the link on first", and a ready one something like "3 forms".
  return packets.map((packet) => ({
    value: packet.bundle_id,
    label: packet.name,
    note: packetBlocker(packet) ?? formCountText(packet),
    disabled: !!packetBlocker(packet),
  }))
}

/**
 * Null means no hint line at all, which also leaves `aria-describedby` off the Select.
 */
function hintOf({ kind, packet, forms, problem }: WhatChoice): string | null {
  if (kind === 'form') return 'One form, sent on its own. It isn’t added to your packets.'
  // No order is given unless a packet is chosen, its items loaded and it has no problem, as the
  // list could otherwise mislead.
  if (!packet?.items_loaded || problem) return null
  // The packet's own title comes first, then the form's name, then "A form" when the form isn't in
  // the list. Two items, one retitled "Intake" and one not found, read "In order: Intake, A form".
  const titles = packet.items.map(
    ({ form_id, title_override }) => title_override ?? forms.find((form) => form.form_id === form_id)?.name ?? 'A form',
  )
  return `In order: ${titles.join(', ')}`
}

/**
 * The Select is keyed by kind, so switching between packet and form mounts a new one and no typed
 * search text is carried over. Searching is offered for forms only, and matches the label.
 */
export function WhatToSendFields({ choice, errors }: { choice: WhatChoice; errors: FieldErrors }) {
  const lineId = useId()
  const copy = SELECT_COPY[choice.kind]
  const options = optionsOf(choice)
  const error = errors.errorOf('what')
  // One line serves both purposes, with an error taking the place of the hint. The Select points
  // to it by `lineId`, so a screen reader reads out whichever is shown.
  const line = error || hintOf(choice)

  return (
    <>
      <SegmentedControl
        block
        aria-label="Send a packet or one form"
        options={KINDS}
        value={choice.kind}
        onChange={(kind) => {
          // Switching kind counts as an edit, because an error about a missing packet says nothing
          // about a form.
          errors.edited('what')
          choice.setKind(kind)
        }}
      />
      <div {...errors.control('what')}>
        <Select
          key={choice.kind}
          className="kivo-send-sheet__select"
          aria-label={copy.label}
          aria-invalid={!!error}
          aria-describedby={line ? lineId : undefined}
          status={error ? 'error' : ''}
          virtual={false}
          showSearch={choice.kind === 'form' && { optionFilterProp: 'label' }}
          placeholder={choice.loading ? copy.loading : options.length > 0 || choice.failed ? copy.pick : copy.none}
          value={choice.what?.id ?? null}
          options={options}
          optionRender={({ data }) => (
            <span className="kivo-send-sheet__option">
              {data.label} <small>{data.note}</small>
            </span>
          )}
          onChange={(id) => {
            errors.edited('what')
            choice.choose(id)
          }}
        />
      </div>
      {line && (
        <p id={lineId} className={error ? 'kivo-send-sheet__error' : 'kivo-send-sheet__hint'}>
          {line}
        </p>
      )}
      {choice.failed && (
        <ErrorLine>
          Your packets and forms couldn’t be loaded.{' '}
          <LinkButton icon={<RetryIcon size={14} />} onClick={() => void choice.reload()}>
            Try again
          </LinkButton>
        </ErrorLine>
      )}
      {choice.nothingToSend && !choice.failed && (
        <p className="kivo-send-sheet__hint">
          Nothing can be sent yet. Publish a form in My forms, or make a packet in Forms › Packets.
        </p>
      )}
    </>
  )
}
