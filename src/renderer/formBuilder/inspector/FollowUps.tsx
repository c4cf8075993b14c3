/*
 * Lists the questions that depend on this choice question and lets the author add one more. The
 * list is worked out from the spec on each render, while the half-made pair of answer and question
 * waits in local state until add writes it through setFollowUp. Removing a line edits the
 * dependent question's visibility, not this question.
 */
import { Button, Select } from 'antd'
import { useState } from 'react'

import { setFollowUp } from '#renderer/formspec/edit/elementEdits.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { dependentsOf, dropFieldFrom, prerequisitesOf } from '#renderer/formspec/edit/visibilityRules.ts'
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import type { ChoiceElement } from '#shared/formspec/formSpec.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Hint } from '#ui/Hint.tsx'
import { BranchIcon, PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { ElementEditorProps } from './editorProps.ts'
import { followUpText } from './followUpText.ts'

/** Mounted anew for each question. */
export function FollowUps({ spec, el, onSpec }: ElementEditorProps<ChoiceElement>) {
  /** Null until it was first opened. */
  const [isOpen, setOpen] = useState<boolean | null>(null)
  // Holds the option's value rather than its label, because a label may be empty and the select
  // then shows the value in its place.
  const [answer, setAnswer] = useState<string | null>(null)
  const [childId, setChildId] = useState<string | null>(null)
  // A question that decides whether this one shows can't follow it: clients would see neither.
  const prerequisites = prerequisitesOf(spec, el.id)
  // Questions that already have a visibility value are left out, so this shortcut deals just with
  // questions that have no conditions yet.
  const candidates = spec.elements.filter(
    (element) => isQuestion(element) && !element.visibility && !prerequisites.has(element.id),
  )

  // Writes the pair, then closes and clears the form. The null checks match the button's disabled
  // state and also narrow both values to strings for setFollowUp.
  function add() {
    if (answer === null || childId === null) return
    onSpec(setFollowUp(spec, childId, el.id, answer))
    // False, unlike the starting null, tells the link below that the form has been open. The link
    // then takes focus when it comes back, so keyboard users keep their place, while a fresh mount
    // leaves focus where it was.
    setOpen(false)
    // Without clearing, the next follow-up would open with the last pair still picked. Cancel just
    // closes, so its picks are still there on reopening.
    setAnswer(null)
    setChildId(null)
  }

  // A new line shows up here once the parent passes the changed spec back in; nothing is added to
  // a local list.
  return (
    <section className="kivo-inspector__section">
      <h3>
        <BranchIcon size={16} />
        Follow-up questions
      </h3>
      <Hint>A quick way to ask another question only after a certain answer.</Hint>
      {dependentsOf(spec, el.id).map((followUp) => (
        <div key={followUp.id} className="kivo-inspector__line">
          <span>{followUpText(spec, el, followUp)}</span>
          <ActionButton
            look="icon"
            aria-label={`Stop using this answer for “${elementTitle(followUp)}”`}
            onClick={() => onSpec(dropFieldFrom(spec, followUp.id, el.id))}
          >
            <XIcon size={14} />
          </ActionButton>
        </div>
      ))}
      {isOpen ? (
        <>
          <Select
            aria-label="If the answer is"
            placeholder="If the answer is…"
            options={el.options.map(({ value, label }) => ({ value, label: label || value }))}
            value={answer}
            onChange={setAnswer}
          />
          <Select
            aria-label="Ask"
            placeholder="Ask…"
            notFoundContent="Every other question already has a condition or comes first."
            options={candidates.map((element) => ({ value: element.id, label: elementTitle(element) }))}
            value={childId}
            onChange={setChildId}
          />
          <div className="kivo-inspector__line">
            <Button disabled={answer === null || childId === null} onClick={add}>
              Add
            </Button>
            <LinkButton onClick={() => setOpen(false)}>Cancel</LinkButton>
          </div>
        </>
      ) : (
        <LinkButton autoFocus={isOpen === false} icon={<PlusIcon size={14} />} onClick={() => setOpen(true)}>
          Add a follow-up
        </LinkButton>
      )}
    </section>
  )
}
