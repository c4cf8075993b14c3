/*
 * Shows one line's answers and lets admins add, change and remove them. `editing` decides what the
 * dialog holds and whether a save adds or updates. After an add or update the list is read again;
 * after a removal the entry is filtered out on the spot. Either way the parent is told through
 * `onSaved`.
 */
import { useState } from 'react'

import './lineAnswers.css'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Item, ItemList } from '#renderer/receptionist/ItemList.tsx'
import type { LineFaq } from '#shared/practice/receptionist.ts'
import { mergeChange } from '#shared/values/mergeChange.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { FaqModal } from './FaqModal.tsx'
import { useLineAnswers } from './useLineAnswers.ts'

export interface LineAnswersProps {
  lineId: string
  admin: boolean
  /** Leads to what every line knows. */
  onKnows: () => void
  /**
   * Runs after an add, a change or a removal that succeeded.
   */
  onSaved: () => void
}

/** A colleague may have changed the other field since the answer was opened. */
async function updateAnswer(lineId: string, before: LineFaq, words: Pick<LineFaq, 'question' | 'answer'>) {
  const { aiPanel } = window.kivo
  // Read again just before the write, since the list on screen may be old by now.
  const faqs = await beforeSending(aiPanel.faqs(lineId))
  // With no list, or with the answer gone from it, the version that was opened stands in for the
  // newest.
  const newest = faqs?.find(({ id }) => id === before.id) ?? before
  // The update carries both fields, so sending the untouched one as it was opened would put back
  // old words. Say Q1/A1 was opened, a colleague made it Q2/A1, and this person wrote A2: the
  // merge gets Q1/A1, Q1/A2 and Q2/A1, so that Q2/A2 can go out.
  const { question, answer } = mergeChange(before, { ...before, ...words }, newest)
  await aiPanel.updateFaq(lineId, before.id, question, answer)
}

/** The answers of one line's AI receptionist, for the panel's page about them. */
export function LineAnswers({ lineId, admin, onKnows, onSaved }: LineAnswersProps) {
  const answers = useLineAnswers(lineId)
  // Null is closed, 'new' is an empty form, and an answer is that one being changed. It goes to
  // the dialog as it is.
  const [editing, setEditing] = useState<LineFaq | 'new' | null>(null)
  const { aiPanel } = window.kivo

  // Null shares the adding branch, though the dialog offers no Save then. Past that test `editing`
  // is an answer, which serves as the base of the merge.
  const save = useAction(
    (question: string, answer: string) =>
      editing === 'new' || !editing
        ? aiPanel.addFaq(lineId, question, answer)
        : updateAnswer(lineId, editing, { question, answer }),
    {
      codes: MAYBE_SAVED,
      check: answers.reload,
      inline: true,
      onDone() {
        // Closing waits for success, so a failed save leaves the dialog open with its text and the
        // error.
        setEditing(null)
        onSaved()
        // Only the service knows a new answer's id.
        void answers.reload()
      },
    },
  )
  const remove = useAction(({ id }: LineFaq) => aiPanel.removeFaq(lineId, id), {
    // Only the menu of the answer being removed is disabled.
    keyOf: ({ id }) => id,
    check: answers.reload,
    onDone(_result, { id }) {
      // The list can be null for someone who may not see it, and stays null then.
      answers.set((list) => list && list.filter((one) => one.id !== id))
      onSaved()
    },
  })
  // Used both to open and to cancel. It clears the last save's error first, which would otherwise
  // show in the next dialog opened.
  function edit(value: LineFaq | 'new' | null) {
    save.clear()
    setEditing(value)
  }

  // A null list gives only the hint about who may see it, an empty one the hint to add some.
  // Anyone who gets a list can read it, but the menus and the add button need `admin`.
  return (
    <div className="kivo-line-answers">
      <Loaded from={answers} what="this line’s answers">
        {(list) => (
          <>
            {!list && <Hint>Only owners and admins can see these.</Hint>}
            {list?.length === 0 && (
              <Hint>None yet. Add one only this line needs. Answers for the whole practice go in What Kivo knows.</Hint>
            )}
            {list && list.length > 0 && (
              <ItemList>
                {list.map((faq) => (
                  <Item
                    key={faq.id}
                    title={faq.question}
                    menu={
                      admin && (
                        <RowMenu
                          label={`More for ${faq.question}`}
                          disabled={remove.isBusy(faq.id)}
                          items={[
                            { label: 'Change', onSelect: () => edit(faq) },
                            { label: 'Remove', danger: true, onSelect: () => remove.run(faq) },
                          ]}
                        />
                      )
                    }
                  >
                    <p>{faq.answer}</p>
                  </Item>
                ))}
              </ItemList>
            )}
            {list && admin && (
              <ActionButton onClick={() => edit('new')}>
                <PlusIcon size={16} />
                Add an answer
              </ActionButton>
            )}
          </>
        )}
      </Loaded>
      <div>
        <LinkButton onClick={onKnows}>What Kivo knows in Settings</LinkButton>
      </div>
      <FaqModal value={editing} busy={save.busy} error={save.error} onCancel={() => edit(null)} onSave={save.run} />
    </div>
  )
}
