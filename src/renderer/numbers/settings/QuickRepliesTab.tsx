/*
 * Lists the practice's quick replies and, for admins, lets them add and remove entries. The list
 * is loaded once and then kept current in place: both actions change the loaded copy when they
 * succeed, and a signal covers changes made elsewhere. The form's text is trimmed and checked on
 * every render, and that one result decides the error line, the button and whether a submit goes
 * through.
 */
import { Button, Input, type InputRef } from 'antd'

import './quickRepliesTab.css'
import { useRef, useState, type FormEvent } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { unfilled } from '#renderer/practice/calling/replyRules.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { InfoIcon, MessageIcon, XIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

/**
 * Also what the form is reset to after an addition. It is shared, so updates to the form copy it
 * and don't change it.
 */
const NOTHING = { label: '', body: '' }

/** The practice's ready-made texts. */
export function QuickRepliesTab({ admin }: { admin: boolean }) {
  const toast = useToast()
  const replies = useLoad({
    key: ['textingRegistration', 'quickReplies'],
    // Refreshed by the signal alone, with no polling.
    load: () => window.kivo.quickReplies.list(),
    live: { signals: ['quick-replies'], pollMs: false },
  })
  const [typed, setTyped] = useState(NOTHING)
  const labelField = useRef<InputRef>(null)
  // The trimmed texts are what gets checked and sent; the inputs keep what was typed.
  const [label, body] = [typed.label.trim(), typed.body.trim()]
  // Set when the message has a placeholder that a quick reply can't fill in, such as "Hi
  // {first_name}". The text is shown under the form and holds the submit back.
  const problem = unfilled(body)
  const isReady = label !== '' && body !== '' && !problem

  // The argument isn't used for the request, which sends the trimmed texts. It is passed so that
  // onDone gets the very object that was typed at that moment.
  const add = useAction((_typed: typeof typed) => window.kivo.quickReplies.create(label, body), {
    failure: 'Failed to add',
    codes: MAYBE_SAVED,
    check: replies.reload,
    // A reload may have brought in the new reply already, so any entry with its id is dropped
    // before it is appended; otherwise it would be listed twice. The form is cleared only if it
    // still holds the object that was sent: each keystroke makes a new one, so text typed during
    // the request stays.
    onDone(reply, sent) {
      replies.set((now) => [...now.filter(({ id }) => id !== reply.id), reply])
      setTyped((now) => (now === sent ? NOTHING : now))
      labelField.current?.focus()
      toast.success('Template added')
    },
  })
  const remove = useAction((id: string) => window.kivo.quickReplies.remove(id), {
    failure: 'Failed to remove',
    check: replies.reload,
    // Tracks each removal by its reply's id, so that only the button of that reply is disabled
    // while it runs.
    keyOf: (id) => id,
    // Filters the list as it is now, not as it was at the click, so two removals that overlap
    // don't undo each other.
    onDone: (_removed, id) => replies.set((now) => now.filter((reply) => reply.id !== id)),
  })

  // Stops the browser from sending the form and loading the page anew. The readiness is checked
  // here too, since a submit need not come from a click on the button.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (isReady) add.run(typed)
  }

  return (
    <div className="kivo-quick-replies-tab">
      <p className="kivo-quick-replies-tab__note">
        <InfoIcon size={16} /> Quick replies appear as buttons when composing messages. Tap one to insert it.
        {!admin && ' Only owners and admins can change them.'}
      </p>
      {admin && (
        <form className="kivo-card kivo-quick-replies-tab__new" onSubmit={submit}>
          <h2>New template</h2>
          <Input
            ref={labelField}
            aria-label="Button label"
            placeholder="Button label (e.g. 'Running late')"
            maxLength={40}
            value={typed.label}
            onChange={({ target }) => setTyped({ ...typed, label: target.value })}
          />
          <div>
            <Input
              aria-label="Message text"
              placeholder="Message text"
              maxLength={1000}
              value={typed.body}
              onChange={({ target }) => setTyped({ ...typed, body: target.value })}
            />
            <Button type="primary" htmlType="submit" loading={add.busy} disabled={!isReady}>
              Add
            </Button>
          </div>
          <ErrorLine>{problem}</ErrorLine>
        </form>
      )}
      <Loaded from={replies} what="quick replies">
        {(list) =>
          list.length === 0 ? (
            <div className="kivo-quick-replies-tab__empty">
              <EmptyState
                icon={<MessageIcon size={22} />}
                title="No templates yet"
                text={admin ? 'Add your first quick reply above' : ''}
              />
            </div>
          ) : (
            <ul className="kivo-quick-replies-tab__list" aria-label="Quick replies">
              {list.map((reply) => (
                <li key={reply.id}>
                  <div>
                    <StatusTag tone="tint">{reply.label}</StatusTag>
                    <p>{reply.body}</p>
                  </div>
                  {admin && (
                    <ActionButton
                      look="icon"
                      aria-label={`Remove ${reply.label}`}
                      title={`Remove ${reply.label}`}
                      disabled={remove.isBusy(reply.id)}
                      onClick={() => remove.run(reply.id)}
                    >
                      <XIcon size={14} />
                    </ActionButton>
                  )}
                </li>
              ))}
            </ul>
          )
        }
      </Loaded>
    </div>
  )
}
