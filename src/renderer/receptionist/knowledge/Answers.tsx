/*
 * Shows the practice's own questions and answers as an editable list, with a dialog for adding or
 * changing one. The list belongs to the parent: a change here builds a complete new list and hands
 * it up, while useListEdits keeps track of the open row and the removed one. The dialog stores
 * through saveQuiet, whose outcome it shows itself, and the suggest mark goes through save. A mark
 * that toggleSuggest refuses shows its error on that row, and nothing is saved.
 */
import { useState } from 'react'

import { FaqModal } from '#renderer/receptionist/answers/FaqModal.tsx'
import type { PracticeAnswer } from '#shared/practice/receptionist.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { KnowledgeList } from './KnowledgeList.tsx'
import { MAX_PRACTICE_ANSWERS, restoreAnswer, suggestHelp, toggleSuggest } from './practiceAnswers.ts'
import type { SaveOutcome } from './useKnowledge.ts'
import { useListEdits } from './useListEdits.ts'

interface AnswersProps {
  list: readonly PracticeAnswer[]
  canEdit: boolean
  save: (list: PracticeAnswer[]) => Promise<boolean>
  saveQuiet: (list: PracticeAnswer[]) => Promise<SaveOutcome>
}

/** The practice's own answers, some of which the website chat offers as questions to tap. */
export function Answers({ list, canEdit, save, saveQuiet }: AnswersProps) {
  const edits = useListEdits({ list, save, restore: restoreAnswer })
  const [dialog, setDialog] = useState<{ busy: boolean; error: string | null }>({ busy: false, error: null })
  /** The row on which a mark was refused. */
  const [refused, setRefused] = useState<{ at: number; error: string } | null>(null)

  // Opens, switches and closes the dialog; null closes it. Both errors are cleared first, so that
  // a message about one row doesn't show up on the next.
  function open(index: number | 'new' | null) {
    setRefused(null)
    setDialog({ busy: false, error: null })
    edits.edit(index)
  }

  async function store(question: string, answer: string) {
    setDialog({ busy: true, error: null })
    // The spread keeps the fields that the dialog doesn't edit, such as the suggest mark. For a
    // new answer there is nothing to spread.
    const outcome = await saveQuiet(edits.withEdited({ ...edits.edited, question, answer }))
    setDialog({ busy: false, error: outcome.ok ? null : outcome.message })
    if (outcome.ok) edits.done()
  }

  function suggest(at: number) {
    const next = toggleSuggest(list, at)
    if ('error' in next) return setRefused({ at, error: next.error })
    setRefused(null)
    edits.forgetRemoved()
    void save(next.list)
  }

  return (
    <>
      <KnowledgeList
        title="Your answers"
        sub={`Every line’s AI receptionist and your website chat use these. ${suggestHelp(list)}`}
        empty="None yet. Add the answer to a question people often ask."
        addLabel="Add an answer"
        max={MAX_PRACTICE_ANSWERS}
        {...{ list, canEdit, edits }}
        nameOf={({ question }) => question}
        tagOf={(answer) => answer.suggest && <StatusTag tone="tint">Suggested</StatusTag>}
        draw={({ answer }, index) => (
          <>
            <p>{answer}</p>
            <div role="status">{refused?.at === index && <ErrorLine>{refused.error}</ErrorLine>}</div>
          </>
        )}
        menuOf={(answer, index) => ({
          label: 'Suggest in website chat',
          checked: answer.suggest === true,
          onSelect: () => suggest(index),
        })}
        onChange={open}
        onRemove={(index) => {
          // The refusal is tied to an index, not to an answer. With one at index 2, removing row 1
          // would leave the error under the answer that moves up into place 2.
          setRefused(null)
          void edits.remove(index)
        }}
      />
      <FaqModal value={edits.isNew ? 'new' : edits.edited} {...dialog} onCancel={() => open(null)} onSave={store} />
    </>
  )
}
