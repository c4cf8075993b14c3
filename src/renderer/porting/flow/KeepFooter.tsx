/*
 * Provides the two halves of the footer: a note or a way back at the left, and the buttons. Both
 * read the same flow, so that the saved note, "Save and close", "Back" and "Cancel" appear
 * according to its look, view and progress.
 */
import { Button } from 'antd'

import { SAVED } from '#renderer/porting/portStages.ts'
import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { mainButton } from './keepWords.ts'
import { isFixing, positionOf } from './portFlow.ts'
import type { KeepNumberState } from './useKeepNumber.ts'

interface Props {
  keep: KeepNumberState
}

/** At the left of the footer. */
export function KeepNote({ keep: { flow, send } }: Props) {
  const { view, port, look, step, busy } = flow
  if (view === 'sent' || view === 'fix') return null
  const fixing = isFixing(flow)
  // Outside the guided look the left side holds text, and going back is left to KeepActions.
  if (look !== 'guided') {
    if (!fixing) return SAVED
    return step === 'review'
      ? 'Check everything, then send your corrections.'
      : 'Next: check everything and send your corrections.'
  }
  // On the first step there is nowhere to go back to. The saved note stands here until a port
  // exists; from then on KeepActions offers "Save and close" instead.
  if (!fixing && positionOf(flow) === 0) return port ? null : SAVED
  return (
    <LinkButton icon={<ChevronLeftIcon size={14} />} disabled={!!busy} onClick={() => send({ type: 'back' })}>
      {fixing ? 'Back to the fixes' : 'Back'}
    </LinkButton>
  )
}

/** The footer's buttons. */
export function KeepActions({ keep }: Props) {
  const { flow, send, next, saveAndClose, close } = keep
  const { look, view, port, busy, picked } = flow
  const main = mainButton(flow)
  const isOpen = view !== 'sent'
  // The click's detail counts quick clicks: 1 for the first and 2 for the second, which is
  // dropped. Pressing the button by keyboard gives 0 and still goes on.
  return (
    <>
      {view === 'pick' && !picked.source && <span className="kivo-text-quiet">Choose where your number is now</span>}
      {isOpen && look === 'guided' && port && (
        <Button disabled={!!busy} onClick={saveAndClose}>
          Save and close
        </Button>
      )}
      {isOpen &&
        look === 'plain' &&
        !isFixing(flow) &&
        (positionOf(flow) > 0 ? (
          <Button disabled={!!busy} onClick={() => send({ type: 'back' })}>
            Back
          </Button>
        ) : (
          <Button onClick={close}>Cancel</Button>
        ))}
      {/* The next step has a button in the same place, so the second half of a double click must not send the request. */}
      <Button type="primary" disabled={main.disabled} onClick={({ detail }) => detail < 2 && next()}>
        {main.label}
      </Button>
    </>
  )
}
