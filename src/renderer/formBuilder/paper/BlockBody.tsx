/*
 * Chooses what a block shows by its element's type. Questions go on to `QuestionBody`; dividers,
 * spacers, HTML and paragraphs are only pictured, and a heading or callout becomes an `Editable`
 * that reports each change through `actions.onText`.
 */
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { startingText } from '#renderer/formspec/edit/newElements.ts'
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'

import { Editable } from './Editable.tsx'
import type { BlockActions } from './paperProps.ts'
import { QuestionBody } from './QuestionBody.tsx'

const MAX_TEXT = 2000

interface BlockBodyProps {
  element: FormElement
  selected: boolean
  actions: BlockActions
}

/** What stands in a block that is neither a section nor a row. */
export function BlockBody({ element, selected, actions }: BlockBodyProps) {
  const { id, type } = element
  if (isQuestion(element)) return <QuestionBody element={element} selected={selected} actions={actions} />
  if (type === 'divider') return <hr className="kivo-paper__divider" aria-label="Divider" />
  if (type === 'spacer') return <div className="kivo-text-caption kivo-paper__space">{selected && 'Space'}</div>
  if (type === 'html_sanitized') return <p className="kivo-text-caption">Formatted text (HTML)</p>
  // Only shown here, also when selected: the text comes from `elementTitle`, and the hint sends
  // the person to the settings.
  if (type === 'paragraph') {
    return (
      <p className="kivo-paper__paragraph">
        {elementTitle(element)}
        {selected && <span className="kivo-text-caption"> · change its formatting on the right</span>}
      </p>
    )
  }
  // Past this line only headings and callouts are left, which is why `element.text` can be read
  // below. They differ in class, name and line breaks, which only a callout takes.
  if (type !== 'heading' && type !== 'callout') return <p className="kivo-text-caption">Check</p>
  const name = type === 'callout' ? 'Note' : 'Heading'
  return (
    <Editable
      className={type === 'callout' ? 'kivo-paper__note' : 'kivo-paper__heading'}
      value={element.text}
      editing={selected}
      placeholder={name}
      label={name}
      maxLength={MAX_TEXT}
      multiline={type === 'callout'}
      autoFocus
      startsAs={startingText(element)}
      onChange={(text) => actions.onText(id, text)}
    />
  )
}
