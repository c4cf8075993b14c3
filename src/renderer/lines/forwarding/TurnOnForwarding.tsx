/*
 * Guides someone through turning on forwarding, as a body and a matching footer for a sheet. Both
 * read the same check: the body swaps the steps for a result once there is one, and the footer's
 * main button changes its label and its effect with the state. The parent must therefore pass one
 * check to both.
 */
import './forwarding.css'
import { Button } from 'antd'

import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { ArrowRightIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { didNotArrive, MAY_TAKE_MINUTES, outgoingNote, STATE_WORDS } from './forwardingCopy.ts'
import type { ForwardingCheck, ForwardingLine } from './useForwardingCheck.ts'

/**
 * The arrow is announced as “forwards to”, so a screen reader hears the route as a sentence and
 * not as two unrelated numbers.
 */
const ForwardRoute = ({ line }: { line: ForwardingLine }) => (
  <p className="kivo-forwarding__route">
    <strong>{line.name}</strong>
    {line.forwardedFrom}
    <span role="img" aria-label="forwards to">
      <ArrowRightIcon size={16} />
    </span>
    {line.number}
  </p>
)

export interface TurnOnForwardingProps {
  line: ForwardingLine
  check: ForwardingCheck
  /** The line was added just now. */
  fresh?: boolean
}

export function TurnOnForwarding({ line, check: { status, error, ran }, fresh }: TurnOnForwardingProps) {
  const { name, number, forwardedFrom } = line
  // `ran` separates a check made here from a result that was already stored with the line, which
  // must not claim to be from just now.
  if (status === 'works') {
    return (
      <>
        <ForwardRoute line={line} />
        <Banner tone="info" title={STATE_WORDS.works}>
          {ran && 'Checked just now. '}Calls to {forwardedFrom} now ring {name}.
        </Banner>
        <Hint>{outgoingNote(number)}</Hint>
      </>
    )
  }
  // The steps are left out here: the call was made and didn't arrive, so the advice is about the
  // number they were set to.
  if (status === 'not_reaching') {
    return (
      <>
        <ForwardRoute line={line} />
        <Banner title={STATE_WORDS.not_reaching}>
          {didNotArrive(line)} Check that your phone company forwards to {number}. {MAY_TAKE_MINUTES}
        </Banner>
      </>
    )
  }
  // Covers both `unchecked` and `checking`, so the steps stay in place while the test call runs. A
  // failed check also ends up here, since the hook reports it as `unchecked`, and its error
  // appears below the steps.
  return (
    <>
      {fresh && <p>{name} is ready. Now ask your phone company to send its calls to Kivo.</p>}
      <ForwardRoute line={line} />
      <ol className="kivo-forwarding__steps">
        <li>Call your phone company, or use its website or app.</li>
        <li>
          Ask it to forward all calls from {forwardedFrom} to {number}. Ask if forwarding costs extra.
        </li>
        <li>Come back and check it. Kivo makes one short test call to your old number.</li>
      </ol>
      <Hint>
        Each phone company does this a little differently. Until it’s on, calls keep ringing where they ring today.
      </Hint>
      {status === 'checking' && <Banner tone="neutral">Calling {forwardedFrom}… this takes up to a minute.</Banner>}
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}

/**
 * Returns props to spread into the sheet rather than an element, because the note and the buttons
 * go to separate places.
 */
export function forwardingFooter({ status, run }: ForwardingCheck, onClose: () => void) {
  const label = { works: 'Done', not_reaching: 'Check again', checking: 'Checking…', unchecked: 'Check forwarding' }[
    status
  ]
  // The note is false, and so absent, once there is a result. With `works` the main button closes
  // the sheet; with `not_reaching` it checks again, and a second button offers to leave.
  return {
    footerNote: (status === 'checking' || status === 'unchecked') && 'You can check later from the line.',
    footerActions: (
      <>
        {status === 'not_reaching' && <LinkButton onClick={onClose}>Check later</LinkButton>}
        <Button type="primary" disabled={status === 'checking'} onClick={status === 'works' ? onClose : run}>
          {label}
        </Button>
      </>
    ),
  }
}
