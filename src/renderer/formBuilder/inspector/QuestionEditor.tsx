/*
 * Puts together the settings panel for the selected element, from its title and place down to its
 * visibility rules. The sections get the spec, the element and onSpec, which wraps a changed spec
 * in the document and sends it up through onDoc. A PDF upload ends later, so it starts from
 * latest() instead of the rendered document. Just the list of open groups is held here; PdfField
 * and FollowUps are keyed by element id so that their own state starts afresh.
 */
import './inspector.css'
import { useState } from 'react'

import { HideSettings } from '#renderer/formBuilder/HideSettings.tsx'
import type { QuestionEditorProps } from '#renderer/formBuilder/page/panelProps.ts'
import { isInput } from '#renderer/formspec/answers/validateElement.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { elementTitle, questionPosition } from '#renderer/formspec/edit/elementTitle.ts'
import { isChoice, isQuestion, isRow, isSection, KIND_LABEL } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec, InputElement } from '#shared/formspec/formSpec.ts'
import { buildLayoutTree, parentMap } from '#shared/formspec/layoutTree.ts'
import { dots } from '#shared/values/words.ts'
import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SwitchField } from '#ui/panel/PanelFields.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { BookingStepFields } from './booking/BookingStepFields.tsx'
import { ChoicesField } from './ChoicesField.tsx'
import { patcherOf } from './editorProps.ts'
import { ElementFields } from './ElementFields.tsx'
import { FollowUps } from './FollowUps.tsx'
import { LogicEditor } from './LogicEditor.tsx'
import { PdfField } from './PdfField.tsx'
import { PropertyGroups, type PropertyGroup } from './PropertyGroups.tsx'
import { WidthField } from './WidthField.tsx'

/** An answer of "no" is an answer, so a toggle always has one. */
const canBeRequired = (el: FormElement): el is InputElement => isInput(el) && el.type !== 'toggle'

/** What the element is, and where it stands. */
function placeText(spec: FormSpec, el: FormElement, container: FormElement | undefined): string {
  const { index, total } = questionPosition(spec, el.id)
  // Parts that don't apply are passed as false or undefined. The second of five questions, placed
  // in a row, gives its kind, "question 2 of 5" and "in a row".
  return dots(
    isRow(el) ? 'Row' : (KIND_LABEL[el.type] ?? 'Question'),
    isQuestion(el) && `question ${index} of ${total}`,
    container && (isRow(container) ? 'in a row' : 'in a section'),
  )
}

export function QuestionEditor({
  doc,
  el,
  onDoc,
  latest,
  onBack,
  onDuplicate,
  onDelete,
  booking,
  practiceName = 'Your practice',
  onHide,
}: QuestionEditorProps) {
  const { spec } = doc
  // Not tied to an element id, so a group opened for one question is still open for the next while
  // this panel stays mounted.
  const [open, setOpen] = useState<readonly PropertyGroup[]>([])
  // The row or section that holds the element. Its id comes from the layout tree, and at the top
  // level there is no container.
  const container = elementOf(spec, parentMap(buildLayoutTree(spec)).get(el.id))
  // Swaps the spec and keeps the rest of the document as rendered. That suits edits made at once;
  // a result that arrives later would overwrite newer changes this way.
  const onSpec = (next: FormSpec) => onDoc({ ...doc, spec: next })
  // Spread into sections that accept any element. Sections made for one type get el on its own,
  // because a check such as isChoice(el) narrows el but not the copy in this object.
  const editor = { spec, el, onSpec }
  const patch = patcherOf(editor)

  // A missing required flag reads differently by type: a signature counts as required unless it is
  // false, other inputs just when it is true. Toggling a group builds a new array, without the id
  // if it was there and with it at the end if not. Sections get no width field, and follow-ups are
  // limited to choice questions since they hang on one of the options.
  return (
    <div className="kivo-inspector">
      <div className="kivo-inspector__line">
        <LinkButton icon={<ChevronLeftIcon size={16} />} onClick={onBack}>
          Form settings
        </LinkButton>
        <HideSettings onHide={onHide} />
      </div>
      <header className="kivo-inspector__line">
        <div>
          <h2>{elementTitle(el)}</h2>
          <p>{placeText(spec, el, container)}</p>
        </div>
        <RowMenu
          label="More for this question"
          items={[
            { label: 'Duplicate', onSelect: onDuplicate },
            { label: 'Delete', danger: true, onSelect: onDelete },
          ]}
        />
      </header>
      <ElementFields {...editor} practiceName={practiceName} />
      {!isSection(el) && <WidthField {...editor} container={container} />}
      {isChoice(el) && <ChoicesField spec={spec} el={el} onSpec={onSpec} />}
      {el.type === 'pdf_document' && (
        <PdfField
          key={el.id}
          spec={spec}
          el={el}
          onSpec={onSpec}
          onChange={(change) => onDoc({ ...latest(), spec: change(latest().spec) })}
        />
      )}
      {el.type === 'scheduling' && (
        <BookingStepFields
          config={el.scheduling_config}
          booking={booking}
          onChange={(scheduling_config) => patch({ scheduling_config })}
        />
      )}
      {canBeRequired(el) && (
        <SwitchField
          label="Required"
          checked={el.type === 'signature' ? el.required !== false : el.required === true}
          onChange={(required) => patch({ required })}
        />
      )}
      <div>
        <PropertyGroups
          {...editor}
          open={open}
          onToggle={(group) => setOpen(open.includes(group) ? open.filter((one) => one !== group) : [...open, group])}
        />
      </div>
      <LogicEditor {...editor} />
      {isChoice(el) && <FollowUps key={el.id} spec={spec} el={el} onSpec={onSpec} />}
    </div>
  )
}
