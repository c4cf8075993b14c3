/*
 * Edits how a signature question is signed, the wording around it and how its date behaves.
 * Choices are read through signatureSettings, but the text boxes read the stored config, so an
 * unset label shows as a grey placeholder instead of typed text. Each change goes through
 * setSignature as a small patch.
 */
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { FieldPair } from '#ui/Field.tsx'
import { ChoiceField, SwitchField, TextField } from '#ui/panel/PanelFields.tsx'

import type { ElementEditorProps } from './editorProps.ts'
import { setSignature, signatureSettings } from './questionProperties.ts'

export function SigningFields({ spec, el, onSpec }: ElementEditorProps<ElementOf<'signature'>>) {
  const { mode = 'draw', default_date, allow_date_edit } = signatureSettings(el)
  // May be undefined when nothing was configured, hence the optional access in the text boxes.
  const stored = el.signature_config
  // Just "none" means an empty start; other values show as Today.
  const isEmpty = default_date === 'none'
  // The patch type is taken from setSignature's third parameter, so the two can't drift apart.
  const set = (patch: Parameters<typeof setSignature>[2]) => onSpec(setSignature(spec, el.id, patch))

  // Built once because it is used in two places: alone when clients draw, and beside the name box
  // label when they can type their name.
  const dateLabel = (
    <TextField
      label="Date label"
      maxLength={40}
      placeholder="Date"
      value={stored?.date_label}
      onChange={(date_label) => set({ date_label })}
    />
  )
  // A date that starts empty has to be filled in by the client. Choosing Empty therefore also
  // writes allow_date_edit as true, and the switch below shows on and is locked. Going back to
  // Today sends just default_date and unlocks the switch, so the author can then decide.
  return (
    <>
      <ChoiceField
        label="How they sign"
        options={[
          { value: 'draw', label: 'Draw' },
          { value: 'type', label: 'Type name' },
          { value: 'both', label: 'Either' },
        ]}
        value={mode}
        onChange={(next) => set({ mode: next })}
      />
      <TextField
        label="Statement under the signature"
        hint="Optional. For example: I confirm the information above is true."
        maxLength={600}
        lines={[2, 5]}
        value={stored?.statement_text}
        onChange={(statement_text) => set({ statement_text })}
      />
      {mode === 'draw' ? (
        dateLabel
      ) : (
        <FieldPair>
          <TextField
            label="Name box label"
            maxLength={80}
            placeholder="Typed name"
            value={stored?.name_label}
            onChange={(name_label) => set({ name_label })}
          />
          {dateLabel}
        </FieldPair>
      )}
      <ChoiceField
        label="Date starts as"
        options={[
          { value: 'today', label: 'Today' },
          { value: 'none', label: 'Empty' },
        ]}
        value={isEmpty ? 'none' : 'today'}
        onChange={(next) => set({ default_date: next, ...(next === 'none' && { allow_date_edit: true }) })}
      />
      <SwitchField
        label="Client can change the date"
        checked={allow_date_edit || isEmpty}
        disabled={isEmpty}
        onChange={(on) => set({ allow_date_edit: on })}
      />
    </>
  )
}
