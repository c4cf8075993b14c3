/*
 * Edits the options of a choice question: rename, add, remove and reorder by grip or keyboard.
 * Every action builds a new spec with a helper from elementEdits and hands it to onSpec, so the
 * list shown is the one in the element and no copy is kept here. Questions of type checkbox_group
 * get further settings below, which patch the element itself.
 */
import { Input } from 'antd'

import { addOption, moveOption, removeOptionWithRules, renameOption } from '#renderer/formspec/edit/elementEdits.ts'
import type { ChoiceElement, ElementOf } from '#shared/formspec/formSpec.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FieldPair, Labelled } from '#ui/Field.tsx'
import { GripVerticalIcon, PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ChoiceField, SwitchField, TextField } from '#ui/panel/PanelFields.tsx'
import { useKeepFocus, useReorder } from '#ui/useReorder.ts'
import { useToast } from '#ui/useToast.ts'

import { patcherOf, type ElementEditorProps } from './editorProps.ts'
import { otherOff } from './questionProperties.ts'

export function ChoicesField({ spec, el, onSpec }: ElementEditorProps<ChoiceElement>) {
  const toast = useToast()
  // Takes the options as they are now, and keepFocus has to be called before the move is handed
  // over, while the focused row is still in its old place.
  const keepFocus = useKeepFocus(el.options)
  const reorder = useReorder((from, to) => {
    keepFocus()
    onSpec(moveOption(spec, el.id, from, to))
  })

  // Removing an option may also change conditions elsewhere in the form that used it, so the user
  // is told how many. One rule reads “a rule”, three read “3 rules”, and none shows no message.
  // The last option can't be removed, as its button is disabled.
  function remove(index: number) {
    // Taken from the element before the change, since the message needs the name of an option that
    // is then gone. One with a blank label is named by its value.
    const { label, value } = el.options[index] ?? {}
    const { spec: next, pruned } = removeOptionWithRules(spec, el.id, index)
    onSpec(next)
    if (pruned > 0) toast.info(`Updated ${pruned === 1 ? 'a rule' : `${pruned} rules`} that used “${label || value}”.`)
  }

  return (
    <>
      <Labelled label="Choices">
        <ul className="kivo-inspector__choices">
          {el.options.map(({ value, label }, index) => {
            // The key handler goes on the text input, so that Alt and the arrow keys move a choice
            // while it is being typed in. The rest of the handle goes on the grip for dragging.
            const { onKeyDown, ...handle } = reorder.handle(index, value)
            return (
              <li key={value} {...reorder.row(index)}>
                <span className="kivo-inspector__grip" {...handle}>
                  <GripVerticalIcon size={14} />
                </span>
                <Input
                  aria-label={`Choice ${index + 1}. Alt and arrow keys move it.`}
                  maxLength={200}
                  value={label}
                  onChange={({ target }) => onSpec(renameOption(spec, el.id, index, target.value))}
                  onKeyDown={onKeyDown}
                />
                <ActionButton
                  look="icon"
                  aria-label={`Remove ${label || 'choice'}`}
                  disabled={el.options.length === 1}
                  onClick={() => remove(index)}
                >
                  <XIcon size={14} />
                </ActionButton>
              </li>
            )
          })}
        </ul>
        <LinkButton icon={<PlusIcon size={14} />} onClick={() => onSpec(addOption(spec, el.id))}>
          Add a choice
        </LinkButton>
      </Labelled>
      {el.type === 'checkbox_group' && <SeveralChoices spec={spec} el={el} onSpec={onSpec} />}
    </>
  )
}

/**
 * Stores only what differs from the default: “multi” is saved as undefined. Switching “Other” off
 * applies the shared otherOff patch, and the two texts for it show only while it is on. A label of
 * spaces alone counts as empty, while the hint is dropped only when it has no characters at all.
 */
function SeveralChoices(props: ElementEditorProps<ElementOf<'checkbox_group'>>) {
  const { el } = props
  const patch = patcherOf(props)
  return (
    <>
      <ChoiceField
        label="How many they can pick"
        options={[
          { value: 'multi', label: 'Any number' },
          { value: 'single', label: 'Only one' },
        ]}
        value={el.selection ?? 'multi'}
        onChange={(selection) => patch({ selection: selection === 'single' ? selection : undefined })}
      />
      <SwitchField
        label="Add “Other” with a box to type in"
        checked={el.allow_other === true}
        onChange={(on) => patch(on ? { allow_other: true } : otherOff)}
      />
      {el.allow_other && (
        <FieldPair>
          <TextField
            label="Its label"
            maxLength={80}
            placeholder="Other"
            value={el.other_label}
            onChange={(text) => patch({ other_label: text.trim() ? text : undefined })}
          />
          <TextField
            label="Hint in the box"
            maxLength={120}
            placeholder="Other"
            value={el.other_placeholder}
            onChange={(text) => patch({ other_placeholder: text || undefined })}
          />
        </FieldPair>
      )}
    </>
  )
}
