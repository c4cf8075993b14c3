/*
 * Offers a labelled checkbox for rows and a button for panes, both reporting to the caller. The
 * button takes its icon and words from done alone, so its look changes only when the caller passes
 * a new value.
 */
import './spine.css'
import type { ComponentProps } from 'react'

import { ActionButton, type ActionButtonProps } from '#ui/ActionButton.tsx'
import { CheckIcon, ResetIcon } from '#ui/icons/icons.ts'

/**
 * Takes an input's usual props, but onChange gets the new state instead of the event. The type and
 * class are set after the spread, so a caller can't replace them.
 */
interface DoneBoxProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  onChange: (checked: boolean) => void
}

/** "Done" in a row. */
export const DoneBox = ({ onChange, ...box }: DoneBoxProps) => (
  <label className="kivo-text-quiet kivo-spine-done">
    <input
      {...box}
      type="checkbox"
      className="kivo-spine-done-input"
      onChange={({ target }) => onChange(target.checked)}
    />
    <span className="kivo-spine-done-box">
      <Tick />
    </span>
    <span className="kivo-spine-done-word">Done</span>
  </label>
)

interface DoneButtonProps extends Omit<ActionButtonProps, 'children'> {
  /** The same button then takes it back, so the keyboard stays on it. */
  done?: boolean
}

/** "Done" for what a pane shows. */
export const DoneButton = ({ done = false, ...button }: DoneButtonProps) => (
  <ActionButton {...button}>
    {done ? <ResetIcon size={16} /> : <CheckIcon size={16} />} {done ? 'Not done' : 'Done'}
  </ActionButton>
)

/**
 * With a pathLength of 1, dash lengths in a stylesheet count as fractions of the whole stroke.
 */
function Tick() {
  return (
    <svg className="kivo-spine-tick" viewBox="0 0 24 24" width={11} height={11} aria-hidden focusable={false}>
      <path d="M5 12.5L9.5 17L19 7.5" pathLength={1} />
    </svg>
  )
}
