/*
 * Lists a person's practices and moves the session to the one they choose. A choice first passes
 * the leaving step and, for another practice, the question about unsaved work; only then is the
 * phone client destroyed and the session switched. A failure ends in a toast, and some failures
 * also hide the row or close the picker.
 */
import './practicePicker.css'
import { Button, Tag } from 'antd'
import { useState } from 'react'

import { telnyxBridge } from '#renderer/calls/client/telnyxBridge.ts'
import { useActiveCall } from '#renderer/calls/client/useActiveCall.ts'
import { replaceSession, resetPage } from '#renderer/data/kept/resets.ts'
import type { PracticeEntry } from '#renderer/frame/start/decideStart.ts'
import { unsavedWork } from '#renderer/frame/start/unsavedWork.ts'
import { isRunning } from '#shared/calls/calls.ts'
import { beforeLeaving } from '#ui/beforeLeaving.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { practiceInitials } from './nameWords.ts'
import { switchFailureFromError, switchFailureText } from './switchFailure.ts'

export interface PracticePickerProps {
  practices: PracticeEntry[]
  /** The session is in the chosen practice now. */
  onSelect: () => void
  onCancel: () => void
}

export function PracticePicker({ practices, onSelect, onCancel }: PracticePickerProps) {
  const toast = useToast()
  const confirm = useConfirm()
  // While this holds an id, that row shows as loading and the other buttons are locked. Success
  // doesn't clear it, so no second choice can start before the picker goes.
  const [switchingTo, setSwitchingTo] = useState<string | null>(null)
  // Practices that the switch refused as `invalid_practice`. They are filtered out here because
  // the list itself belongs to the parent.
  const [gone, setGone] = useState<readonly string[]>([])
  // Choosing a practice would hang up.
  const onCall = useActiveCall(isRunning)
  const shown = practices.filter(({ id }) => !gone.includes(id))

  // Resolves to true without asking when there is nothing to lose.
  async function mayDeleteWork(): Promise<boolean> {
    const losing = await unsavedWork()
    const text = `Switching deletes ${losing}.`
    return !losing || confirm({ title: 'Switch practice?', text, confirmLabel: 'Switch', danger: true })
  }

  async function choose({ id, name }: PracticeEntry) {
    setSwitchingTo(id)
    toast.dismiss('switch-practice')
    try {
      // Runs before anything is torn down: if it throws, the session and the phone client are
      // untouched, and the person sees the failure toast.
      await beforeLeaving()
      const { getSession, switchPractice } = window.kivo.auth
      // Whoever stays keeps what they haven't sent or saved yet.
      const stays = (await getSession())?.practice_id === id
      // Saying no ends here, before the phone client is destroyed, and unlocks the buttons.
      // Without a session, `stays` is false, so the question is still asked.
      if (!stays && !(await mayDeleteWork())) return setSwitchingTo(null)
      telnyxBridge.destroy()
      if (stays) await switchPractice(id)
      else {
        // Only a real change of practice replaces the session and resets the page. The reset waits
        // until the switch has gone through, so a failed one leaves the page as it was.
        await replaceSession(() => switchPractice(id))
        resetPage()
      }
    } catch (error) {
      const failure = switchFailureFromError(error)
      toast.error(switchFailureText(failure, name), { key: 'switch-practice' })
      setSwitchingTo(null)
      if (failure === 'invalid_practice') setGone([...gone, id])
      if (failure === 'sign_in_required') onCancel()
      return
    }
    // Stands outside the `try`, so an error in the parent's handler isn't reported as a failed
    // switch.
    onSelect()
  }

  return (
    <main className="kivo-practice-picker">
      <section className="kivo-card kivo-practice-picker__card" aria-labelledby="practice-picker">
        <h1 id="practice-picker" className="kivo-text-title">
          Select Practice
        </h1>
        <ul className="kivo-practice-picker__list">
          {shown.map((practice) => {
            const { id, name, role } = practice
            // Hidden rows don't count as others. Harbor Point Therapy shows HA beside Hill Pond
            // Counseling, but HP once that one is gone.
            const others = shown.filter((other) => other !== practice).map((other) => other.name)
            return (
              <li key={id} className="kivo-practice-picker__row">
                <span className="kivo-practice-picker__mark" aria-hidden>
                  {practiceInitials(name, others)}
                </span>
                <span className="kivo-practice-picker__name">{name}</span>
                {role && <Tag className="kivo-practice-picker__role">{role}</Tag>}
                <Button
                  type="primary"
                  aria-label={`Select ${name}`}
                  loading={switchingTo === id}
                  disabled={onCall || (switchingTo !== null && switchingTo !== id)}
                  onClick={() => void choose(practice)}
                >
                  Select
                </Button>
              </li>
            )
          })}
        </ul>
        {onCall && (
          <p className="kivo-text-quiet" role="status">
            You can choose a practice once your call has ended.
          </p>
        )}
        {shown.length > 1 && <p className="kivo-text-quiet">Switching changes which practice’s lines ring here.</p>}
        <LinkButton onClick={onCancel}>Cancel</LinkButton>
      </section>
    </main>
  )
}
