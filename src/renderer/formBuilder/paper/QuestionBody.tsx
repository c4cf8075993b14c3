/*
 * Draws a question as clients will see it: label, help line and a picture of the answer. Only the
 * texts can be edited, and only while the block is selected; the boxes take no input. `fieldLook`
 * decides the appearance, which `Answer` turns into markup, leaving the three kinds with options
 * to `Choices`. Changes go out through `actions`, with the element's id and, for an option, its
 * index.
 */
import { startingText } from '#renderer/formspec/edit/newElements.ts'
import { isChoice, KIND_LABEL } from '#shared/formspec/elementTypes.ts'
import type { ChoiceElement, FormElement } from '#shared/formspec/formSpec.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChevronDownIcon, PlusIcon } from '#ui/icons/icons.ts'

import { Editable } from './Editable.tsx'
import { canRequire, fieldLook, isRequired } from './fieldLook.ts'
import type { BlockActions } from './paperProps.ts'

const MAX_LABEL = 500
/** What a client agrees to may take a paragraph. */
const MAX_TICK_LABEL = 2000
const MAX_HELP = 500
const MAX_CHOICE = 200

interface QuestionBodyProps {
  element: FormElement
  selected: boolean
  actions: BlockActions
}

/**
 * Its keys are also the looks that `Choices` accepts. A null means that no mark stands before the
 * option.
 */
const MARK_CLASS = { choices: 'kivo-paper__mark kivo-paper__mark--round', checks: 'kivo-paper__mark', dropdown: null }

function Choices({ element, selected, actions, look }: QuestionBodyProps & { look: keyof typeof MARK_CLASS }) {
  // The cast to `Partial` allows for an element whose options are missing; it then shows an empty
  // list instead of failing.
  const options = isChoice(element) ? ((element as Partial<ChoiceElement>).options ?? []) : []
  const mark = MARK_CLASS[look]
  // A dropdown lists its options only while selected, since clients see it closed. Rows are keyed
  // by the option's value but renamed by index, so typing in a label keeps its input in place as
  // long as the value stays the same.
  return (
    <>
      {look === 'dropdown' && <Dropdown element={element} />}
      {(look !== 'dropdown' || selected) && (
        <ul className="kivo-paper__choices">
          {options.map(({ value, label = '' }, index) => (
            <li key={value}>
              {mark && <span className={mark} aria-hidden />}
              <Editable
                className="kivo-paper__choice"
                value={label}
                editing={selected}
                placeholder={`Choice ${index + 1}`}
                label={`Choice ${index + 1}`}
                maxLength={MAX_CHOICE}
                onChange={(text) => actions.onOptionRename(element.id, index, text)}
              />
            </li>
          ))}
        </ul>
      )}
      {selected && (
        <ActionButton
          look="quiet"
          className="kivo-paper__add-choice"
          onClick={(event) => {
            // The button stands inside the block, which would otherwise hear the click as well.
            event.stopPropagation()
            actions.onOptionAdd(element.id)
          }}
        >
          <PlusIcon size={14} />
          Add a choice
        </ActionButton>
      )}
    </>
  )
}

const Dropdown = ({ element }: { element: FormElement }) => (
  <div className="kivo-paper__box kivo-paper__box--select">
    {textOf(recordOf(element).placeholder) || 'Select'}
    <ChevronDownIcon size={15} />
  </div>
)

function Answer(props: QuestionBodyProps) {
  const { element } = props
  const look = fieldLook(element)
  const placeholder = textOf(recordOf(element).placeholder)
  // There is no default, so a new look needs its own case here, or its answer stays blank.
  switch (look) {
    case 'choices':
    case 'checks':
    case 'dropdown':
      return <Choices {...props} look={look} />
    case 'box':
      return <div className="kivo-paper__box">{placeholder}</div>
    case 'tall':
      return <div className="kivo-paper__box kivo-paper__box--tall">{placeholder}</div>
    case 'signature':
      return <div className="kivo-paper__box kivo-paper__box--tall kivo-paper__box--hint">Sign here</div>
    case 'file':
      return <div className="kivo-paper__box kivo-paper__box--hint">Choose a file or photo</div>
    case 'pdf': {
      // A file name counts only together with a `blob_id`. An element that has a name but no blob
      // still reads “No PDF chosen yet”, and so does a blob with an empty name.
      const chosen = element.type === 'pdf_document' && element.blob_id ? element.file_name : ''
      return <div className="kivo-paper__box kivo-paper__box--hint">PDF · {chosen || 'No PDF chosen yet'}</div>
    }
    case 'booking':
      return (
        <div className="kivo-paper__box kivo-paper__box--tall kivo-paper__box--hint">
          Clients pick a day and time here
        </div>
      )
    // The box of a tick stands before the label, where `QuestionBody` draws it, so nothing is left
    // to show below.
    case 'tick':
    case 'none':
      return null
  }
}

/** A question's label, help line and answer. */
export function QuestionBody({ element, selected, actions }: QuestionBodyProps) {
  const { label, helper_text } = recordOf(element)
  // A tick's label is the text the client agrees to. It therefore gets the mark in front, several
  // lines and the limit of 2000 instead of 500. Without `startsAs`, focusing it doesn't select the
  // text, so typing can't replace a whole paragraph.
  const isTick = fieldLook(element) === 'tick'
  // An empty help line shows only while the block is selected, as a place to type; otherwise its
  // placeholder would stand on the paper like real text.
  const help = textOf(helper_text)
  return (
    <>
      <div className="kivo-paper__label-row">
        {isTick && <span className="kivo-paper__mark" aria-hidden />}
        <Editable
          className="kivo-paper__label"
          value={textOf(label)}
          editing={selected}
          placeholder={KIND_LABEL[element.type] ?? 'Question'}
          label="Question"
          maxLength={isTick ? MAX_TICK_LABEL : MAX_LABEL}
          multiline={isTick}
          autoFocus
          startsAs={isTick ? undefined : startingText(element)}
          onChange={(text) => actions.onLabel(element.id, text)}
        />
        {canRequire(element) && !selected && (
          <span className="kivo-text-caption">{isRequired(element) ? 'Required' : 'Optional'}</span>
        )}
      </div>
      {(selected || help) && (
        <Editable
          className="kivo-paper__help"
          value={help}
          editing={selected}
          placeholder="Add a help line (optional)"
          label="Help line"
          maxLength={MAX_HELP}
          onChange={(text) => actions.onHelp(element.id, text)}
        />
      )}
      <Answer element={element} selected={selected} actions={actions} />
    </>
  )
}
