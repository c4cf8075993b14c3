/*
 * Offers questions as a strip of buttons that fades out before it is taken off the page. show is
 * what the parent wants, and isGone records that the fade has ended. Between the two the strip
 * stays mounted but disabled and hidden from screen readers. With reduced motion it is dropped at
 * once.
 */
import { useState } from 'react'

import './suggestionChips.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { XIcon } from '#ui/icons/icons.ts'
import { useReducedMotion } from '#ui/theme/useReducedMotion.ts'

import { MAX_SUGGESTED } from './practiceAnswers.ts'

interface SuggestionChipsProps {
  questions: readonly string[]
  /** The strip fades out once this becomes false. */
  show: boolean
  onPick: (question: string) => void
  onHide: () => void
}

/** The questions that a visitor of the website chat can tap. */
export function SuggestionChips({ questions, show, onPick, onHide }: SuggestionChipsProps) {
  const isStill = useReducedMotion()
  const [isGone, setGone] = useState(!show)
  // React allows a component to set its own state while rendering and renders it again right away.
  // The isGone check keeps this from looping.
  if (show && isGone) setGone(false)
  // Blank questions go before the cut, so they don't use up a place.
  const offered = questions.filter((question) => question.trim()).slice(0, MAX_SUGGESTED)
  if (offered.length === 0 || (!show && (isGone || isStill))) return null
  // Transition events bubble, so the handler compares target with currentTarget: one that ends on
  // a chip must not remove the strip early.
  return (
    <div
      className="kivo-suggestion-chips"
      role="group"
      aria-label="Suggested questions"
      aria-hidden={!show}
      data-leaving={!show}
      onTransitionEnd={({ target, currentTarget }) => !show && target === currentTarget && setGone(true)}
    >
      {offered.map((question, index) => (
        <button
          key={`${index} ${question}`}
          type="button"
          className="kivo-text-cut kivo-suggestion-chips__chip"
          title={question}
          disabled={!show}
          onClick={() => onPick(question)}
        >
          {question}
        </button>
      ))}
      <ActionButton
        look="icon"
        aria-label="Hide suggestions"
        title="Hide suggestions"
        disabled={!show}
        onClick={onHide}
      >
        <XIcon size={14} />
      </ActionButton>
    </div>
  )
}
