/*
 * Edits a list of question and answer pairs that the parent owns. Nothing is kept here: each
 * keystroke, addition or removal builds a new array, hands it to onChange and shows up when the
 * parent passes it back as list.
 */
import { Button, Input } from 'antd'

import type { PracticeAnswer } from '#shared/practice/receptionist.ts'
import { PlusIcon, TrashIcon } from '#ui/icons/icons.ts'

/**
 * Limits only the Add button. A list that is already longer is still shown in full and can be
 * edited or shortened.
 */
const MAX_FAQS = 20

interface PracticeFaqsProps {
  list: readonly PracticeAnswer[]
  onChange: (list: PracticeAnswer[]) => void
}

/** Questions that people often ask, with the answers that the AI gives. */
export function PracticeFaqs({ list, onChange }: PracticeFaqsProps) {
  // Builds either input of a row. The computed key replaces just the named half of the pair, so
  // typing in the answer leaves the question as it was. The label gets the row's number from 1, as
  // in "Answer 2" for index 1.
  const field = (name: 'question' | 'answer', label: string, faq: PracticeAnswer, index: number) => (
    <Input
      size="small"
      aria-label={`${label} ${index + 1}`}
      placeholder={label}
      value={faq[name]}
      onChange={({ target }) => onChange(list.with(index, { ...faq, [name]: target.value }))}
    />
  )
  return (
    <div className="kivo-card kivo-ai-knowledge-tab__card">
      <div className="kivo-ai-knowledge-tab__row">
        <h4 className="kivo-text-heading">Practice-wide FAQs</h4>
        <Button
          type="dashed"
          size="small"
          icon={<PlusIcon size={12} />}
          disabled={list.length >= MAX_FAQS}
          onClick={() => onChange([...list, { question: '', answer: '' }])}
        >
          Add
        </Button>
      </div>
      <p className="kivo-text-quiet">
        Shared by the chatbot and all phone AI assistants. Also appear as chatbot quick-reply chips. For line-specific
        FAQs, use Teach AI on each number.
      </p>
      {list.length === 0 && <p className="kivo-text-quiet">No FAQs added</p>}
      {list.map((faq, index) => (
        <div key={index} className="kivo-ai-knowledge-tab__entry">
          {field('question', 'Question', faq, index)}
          {field('answer', 'Answer', faq, index)}
          <Button
            danger
            size="small"
            icon={<TrashIcon size={14} />}
            aria-label={`Remove question ${index + 1}`}
            onClick={() => onChange(list.toSpliced(index, 1))}
          />
        </div>
      ))}
    </div>
  )
}
