/*
 * Lets someone add and remove the FAQs of one phone line. The form writes to a draft in a store
 * outside the component, while the list is read from the service under a key of its own for each
 * line. Adding sends the trimmed draft, empties it and reads the list again; removing takes the
 * entry out of the loaded list without another read.
 */
import { Button, Input, Tag } from 'antd'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Box } from '#renderer/lineDialogs/FormParts.tsx'
import type { LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { Item, ItemList } from '#renderer/receptionist/ItemList.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import { lineFaqsOf, type LineFaq } from '#shared/practice/receptionist.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

/**
 * Its type is the shape of a draft, and its keys are the names that `field` accepts.
 */
const BLANK = { question: '', answer: '', category: '' }

/** By line. What was typed outlives the dialog, until it is added. */
const drafts = createStore<Record<string, typeof BLANK>>({})

/** The line-only build's way to a line's own answers. */
export function AiLearningModal({ line, onClose }: Pick<LineModalProps, 'line' | 'onClose'>) {
  // All that follows is tied to this one line: the draft, the list, and both actions use its id.
  const toast = useToast()
  const { lines } = window.kivo
  const lineId = line.id
  // A line that nobody has typed for has no entry in the store and reads as BLANK.
  const draft = useStore(drafts)[lineId] ?? BLANK
  // Stores a new object on each edit and leaves other lines' drafts alone. The check by identity
  // after an add relies on this: a draft that was edited is a different object, even if its text
  // ends up the same.
  const setDraft = (next: typeof BLANK) => drafts.set((all) => ({ ...all, [lineId]: next }))
  const learned = useLoad({
    key: ['receptionist', 'learned', lineId],
    load: async () => lineFaqsOf(await lines.getAiLearning(lineId)),
  })

  // Trimmed copies, for checking and sending. The inputs keep the raw text, or a space typed
  // between two words would vanish at once.
  const typed = { question: draft.question.trim(), answer: draft.answer.trim(), category: draft.category.trim() }
  // The category may stay empty. A question of three spaces trims to '' and keeps the button
  // disabled.
  const isBlank = !typed.question || !typed.answer
  // An empty category goes out as undefined, not as an empty string.
  const add = useAction(() => lines.addAiFaq(lineId, typed.question, typed.answer, typed.category || undefined), {
    failure: 'Failed',
    check: learned.reload,
    onDone() {
      // Whoever has typed on meanwhile keeps that.
      if (drafts.get()[lineId] === draft) setDraft(BLANK)
      toast.success('FAQ added')
      void learned.reload()
    },
  })
  // Takes the whole FAQ, though the service needs only its id along with the line's.
  const remove = useAction(({ id }: LineFaq) => lines.removeAiFaq(lineId, id), {
    failure: 'Failed',
    // Tracks the work by FAQ, so removing one disables only its own button.
    keyOf: ({ id }) => id,
    check: learned.reload,
    onDone(_result, { id }) {
      // Filters the list as it is now, not the one that was drawn when the button was pressed, so
      // two removals in a row don't undo each other.
      learned.set((list) => list.filter((one) => one.id !== id))
      toast.success('FAQ removed')
    },
  })
  // The props that tie an input to one part of the draft. The spread keeps the other two: typing
  // in the answer leaves question and category as they were.
  const field = (name: keyof typeof BLANK) => ({
    value: draft[name],
    onChange: ({ target }: { target: { value: string } }) => setDraft({ ...draft, [name]: target.value }),
  })

  // The form stands outside `Loaded`, so it can be filled in whether or not the list has been
  // read.
  return (
    <Dialog title="Teach AI" width={560} onClose={onClose} footer={<Button onClick={onClose}>Close</Button>}>
      <Fields>
        <Hint>{dots(line.display_name, formatPhone(line.telnyx_number))}</Hint>
        <Hint>
          FAQs specific to this line only — included in every phone AI call on this number. For practice-wide FAQs
          shared across all lines and the chatbot, use Settings → AI Knowledge.
        </Hint>
        <Box>
          <Labelled label="Add a FAQ">
            <Input aria-label="Question" placeholder="e.g., Do you accept Blue Cross?" {...field('question')} />
            <Input.TextArea
              aria-label="Answer"
              rows={2}
              placeholder="e.g., Yes, we accept Blue Cross Blue Shield PPO and HMO plans."
              {...field('answer')}
            />
            <Input aria-label="Category" size="small" placeholder="Category (optional)" {...field('category')} />
          </Labelled>
          <Button type="primary" icon={<PlusIcon size={14} />} loading={add.busy} disabled={isBlank} onClick={add.run}>
            Add FAQ
          </Button>
        </Box>
        <Loaded from={learned} what="FAQs">
          {(faqs) => (
            <Labelled label={`FAQs (${faqs.length})`}>
              {faqs.length === 0 && (
                <Hint>
                  No FAQs yet
                  <br />
                  Add questions the AI should be able to answer on calls
                </Hint>
              )}
              <ItemList>
                {faqs.map((faq) => (
                  <Item
                    key={faq.id}
                    title={faq.question}
                    menu={
                      <ActionButton
                        look="icon"
                        aria-label={`Remove ${faq.question}`}
                        disabled={remove.isBusy(faq.id)}
                        onClick={() => remove.run(faq)}
                      >
                        <XIcon size={14} />
                      </ActionButton>
                    }
                  >
                    <p>{faq.answer}</p>
                    {faq.category && <Tag>{faq.category}</Tag>}
                  </Item>
                ))}
              </ItemList>
            </Labelled>
          )}
        </Loaded>
      </Fields>
    </Dialog>
  )
}
