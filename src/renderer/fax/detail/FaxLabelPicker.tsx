/*
 * Shows the possible labels of a fax as toggle chips, plus a field for a name of the practice's
 * own. The chosen label comes from the fax itself and picks go out through onPick, so the only
 * state kept here is the text being typed.
 */
import './faxDetail.css'
import { Input } from 'antd'
import { useState } from 'react'

import { FAX_COPY, LABEL_WORDS } from '#renderer/fax/model/faxCopy.ts'
import {
  FAX_LABELS,
  LABEL_TEXT_LENGTH,
  type FaxLabel,
  type FaxRecord,
  type SavedFaxLabel,
} from '#shared/practice/fax.ts'
import { CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

const MOST_SAVED_NAMES = 4

interface FaxLabelPickerProps {
  fax: FaxRecord
  saved: readonly SavedFaxLabel[]
  busy: boolean
  onPick: (label: FaxLabel | null, text?: string) => void
}

/** What a fax is: one of the usual labels, or words of the practice's own. */
export function FaxLabelPicker({ fax, saved, busy, onPick }: FaxLabelPickerProps) {
  // Null means the field is closed and the "other" button shows; an empty string means it is open
  // with nothing typed yet.
  const [typed, setTyped] = useState<string | null>(null)
  const own = fax.labelText
  // The fax's own text is taken out here, ignoring case, and added back at the end of the chips,
  // so it shows once and is never cut by the limit. With five saved names and own text "lab"
  // matching a saved "Lab", the other four are shown, followed by "lab".
  const others = saved.map(({ text }) => text).filter((text) => text.toLowerCase() !== own?.toLowerCase())
  const chips = [
    ...FAX_LABELS.flatMap((label) =>
      label === 'other' ? [] : { label, text: LABEL_WORDS[label], pressed: label === fax.label },
    ),
    ...[...others.slice(0, MOST_SAVED_NAMES), ...(own ? [own] : [])].map((text) => ({
      label: 'other' as const,
      text,
      pressed: text === own,
    })),
  ]

  // The chips stay focusable while a choice is being saved, so that the keyboard keeps its place.
  function pick({ label, text, pressed }: (typeof chips)[number]) {
    // aria-disabled doesn't stop clicks, so a pick during saving has to be turned away here.
    if (busy) return
    // Picking the pressed chip again clears the label. Text is passed only with 'other', as the
    // usual labels need none.
    if (pressed) onPick(null)
    else onPick(label, label === 'other' ? text : undefined)
  }

  // Blank text leaves the field open; anything else is trimmed, passed on as an 'other' label, and
  // closes the field.
  function save() {
    if (!typed?.trim()) return
    onPick('other', typed.trim())
    setTyped(null)
  }

  return (
    <div className="kivo-fax-detail__chips" role="group" aria-label={FAX_COPY.whatIsIt}>
      {chips.map((chip) => (
        <button
          key={`${chip.label} ${chip.text}`}
          type="button"
          className="kivo-fax-detail__chip"
          aria-pressed={chip.pressed}
          aria-disabled={busy}
          onClick={() => pick(chip)}
        >
          {chip.pressed && <CheckIcon size={14} />}
          {chip.text}
        </button>
      ))}
      {typed === null ? (
        <button type="button" className="kivo-fax-detail__chip" disabled={busy} onClick={() => setTyped('')}>
          {FAX_COPY.other}
        </button>
      ) : (
        <>
          <Input
            autoFocus
            className="kivo-fax-detail__field"
            aria-label="Name it"
            placeholder="Name it"
            maxLength={LABEL_TEXT_LENGTH}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            onPressEnter={save}
            onKeyDown={({ key }) => key === 'Escape' && setTyped(null)}
          />
          <LinkButton disabled={!typed.trim()} onClick={save}>
            Save
          </LinkButton>
        </>
      )}
    </div>
  )
}
