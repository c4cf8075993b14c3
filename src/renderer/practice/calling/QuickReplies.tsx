/*
 * Lists the practice's quick replies and lets those with the right add, edit, reorder and delete
 * them. The loaded state supplies the rows, and a single draft says what the editor holds and
 * whether it stands in a row or above the list. All changes go through `attempt`, which runs them
 * one after the other with a reload and reports success. Edits and moves are first combined with
 * the newest stored state, so that a colleague's changes survive.
 */
import { useState } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { QuickReply, QuickReplyWords } from '#shared/messages/quickReplies.ts'
import { mergeList } from '#shared/values/mergeList.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { GripVerticalIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useKeepFocus, useReorder } from '#ui/useReorder.ts'

import './quickReplies.css'
import { ReplyEditor } from './ReplyEditor.tsx'
import { moveItem } from './replyRules.ts'

/** What is in the editor. */
interface Draft extends QuickReplyWords {
  /** The reply as it was opened; null for a new one. */
  opened: QuickReply | null
}

/**
 * Since `opened` is null, no row matches this draft: the editor appears above the list and saving
 * creates a reply.
 */
const NEW_REPLY: Draft = { opened: null, label: '', body: '' }

/** A colleague may have changed the other field since the reply was opened. */
async function update({ id, label, body }: QuickReply, typed: QuickReplyWords) {
  // Reads the stored replies again right before writing, because the update sends both fields and
  // would otherwise put back an outdated one.
  const { quickReplies } = window.kivo
  const { replies } = await beforeSending(quickReplies.state())
  const newest = replies.find((reply) => reply.id === id)
  // Later spreads win: the newest stored words replace the typed ones, then the fields the user
  // really edited go on top. If only the label was changed to "Running late", it is kept, while
  // the body comes from `newest`. If the reply is no longer stored, `newest` is undefined and the
  // typed words remain.
  const words = { ...typed, ...newest, ...editedSince(typed, { label, body }) }
  await quickReplies.update(id, words.label, words.body)
}

/** The order is stored whole, with the replies that a colleague has added or moved since. */
async function reorderReplies(before: readonly QuickReply[], moved: readonly QuickReply[]) {
  // The merge needs three lists of ids: the order the user saw, the order they made from it and
  // the newest stored one. Without the first, a reply that a colleague added could not be told
  // from one the user's list had lost.
  const { quickReplies } = window.kivo
  const idsOf = (list: readonly QuickReply[]) => list.map(({ id }) => id)
  await quickReplies.reorder(
    await changeNewest(quickReplies.state, ({ replies }) => mergeList(idsOf(before), idsOf(moved), idsOf(replies))),
  )
}

export function QuickReplies({ admin }: { admin: boolean }) {
  const saved = useSaved()
  const confirm = useConfirm()
  const from = useLoad({
    key: ['practice', 'quickReplies'],
    load: () => window.kivo.quickReplies.state(),
    live: { signals: ['quick-replies'], pollMs: false },
  })
  // Null means that the editor is closed. Otherwise `opened` decides its place: in the row of that
  // reply if it is still listed, above the list if not.
  const [draft, setDraft] = useState<Draft | null>(null)
  const { replies = [], can_edit, source } = from.data ?? {}
  // False until something has loaded, and also when the replies come from the copy on this
  // computer. Nothing can be edited in either case, whatever the user's rights.
  const live = source === 'practice'
  const mayEdit = can_edit ?? admin
  const editable = mayEdit && live
  // A colleague may delete the reply while it is being edited; what was typed then becomes a new one.
  const edited = replies.some(({ id }) => id === draft?.opened?.id) ? draft?.opened : null

  // Also after a failure: the list then shows what the service has.
  const change = useAction((run: () => Promise<unknown>) => run(), {
    codes: MAYBE_SAVED,
    check: null,
    inline: true,
    onDone: saved,
  })
  // The reload is awaited before the result is returned, so the list has been read again by the
  // time `save` or `remove` closes the editor.
  const attempt = async (run: () => Promise<unknown>) => {
    const done = await change.attempt(run)
    await from.reload()
    return done
  }

  // Called just before the rows change places, so that keyboard focus can follow the moved row.
  const keepFocus = useKeepFocus(replies)
  const reorder = useReorder((at, to) => void move(at, to), { arrowsAmong: replies.length })

  async function move(at: number, to: number) {
    // A move that changes nothing is dropped without a request, and so is one made while another
    // change is running.
    const moved = moveItem(replies, at, to)
    if (!moved || change.busy) return
    keepFocus()
    // Shows the new order at once instead of waiting for the service. If storing it fails, the
    // reload in `attempt` brings back the stored order.
    from.set((state) => ({ ...state, replies: moved }))
    // `replies` is still the list from before the move here, as this render's variable does not
    // change when `from.set` runs. The merge relies on that.
    await attempt(() => reorderReplies(replies, moved))
  }

  // Whether this updates or creates depends on `edited`, so a draft whose reply was deleted
  // meanwhile is stored as a new one. The draft is dropped only after success, which keeps the
  // typed words after a failure.
  async function save({ label, body }: QuickReplyWords) {
    const typed = { label: label.trim(), body: body.trim() }
    const { create } = window.kivo.quickReplies
    if (await attempt(() => (edited ? update(edited, typed) : create(typed.label, typed.body)))) setDraft(null)
  }

  // Used by both the row's menu and the editor. Nothing is sent unless the question is confirmed.
  async function remove({ id, label }: QuickReply) {
    const sure = await confirm({
      title: `Delete “${label}”?`,
      text: 'It’s removed for everyone in your practice.',
      confirmLabel: 'Delete',
      danger: true,
    })
    if (sure && (await attempt(() => window.kivo.quickReplies.remove(id)))) setDraft(null)
  }

  // Without a reply the editor has no Delete button. Changes are spread over the draft so that
  // `opened` stays in it; losing that would turn an edit into a new reply.
  const editor = (reply?: QuickReply) =>
    draft && (
      <ReplyEditor
        words={draft}
        busy={change.busy}
        onChange={(words) => setDraft({ ...draft, ...words })}
        onCancel={() => setDraft(null)}
        onSave={() => void save(draft)}
        onDelete={reply && (() => void remove(reply))}
      />
    )

  function row(reply: QuickReply, place: number) {
    const { id, label, body } = reply
    // The editor takes the place of the row under the same key, so the other rows keep their
    // positions.
    if (id === edited?.id) return <li key={id}>{editor(reply)}</li>
    const words = (
      <>
        <strong>{label}</strong>
        <span>{body}</span>
      </>
    )
    if (!editable) {
      return (
        <li key={id} className="kivo-quick-replies__row">
          <div className="kivo-quick-replies__words">{words}</div>
        </li>
      )
    }
    // Keeps the reply as it is now beside the editable words. `update` later compares the two to
    // find out which fields were edited.
    const edit = () => setDraft({ opened: reply, label, body })
    return (
      <li key={id} className="kivo-quick-replies__row" {...reorder.row(place)}>
        <ActionButton
          look="icon"
          aria-label={`Move ${label}. Use the up and down arrow keys.`}
          {...reorder.handle(place, id)}
        >
          <GripVerticalIcon size={16} />
        </ActionButton>
        <button type="button" className="kivo-quick-replies__words" onClick={edit}>
          {words}
        </button>
        <RowMenu
          label={`More for ${label}`}
          items={[
            { label: 'Edit', onSelect: edit },
            { label: 'Move up', disabled: place === 0, onSelect: () => move(place, place - 1) },
            { label: 'Move down', disabled: place === replies.length - 1, onSelect: () => move(place, place + 1) },
            'divider',
            { label: 'Delete', danger: true, onSelect: () => remove(reply) },
          ]}
        />
      </li>
    )
  }

  function description() {
    if (from.data && !live) return 'Showing the copy on this computer. Changes need a connection.'
    return mayEdit
      ? 'Ready-made texts anyone in your practice can send in one click.'
      : 'Ready-made texts from your practice. Only owners and admins can change them.'
  }

  // Also true for a draft whose reply has disappeared from the list, so its words move to the
  // editor at the top instead of being lost.
  const isNew = draft !== null && !edited
  return (
    <SettingsSection
      title="Quick replies"
      description={description()}
      action={
        editable && (
          <LinkButton
            label="Add a quick reply"
            icon={<PlusIcon size={14} />}
            disabled={isNew}
            onClick={() => setDraft(NEW_REPLY)}
          >
            Add
          </LinkButton>
        )
      }
    >
      <CardBody>
        {from.loading && <SkeletonList rows={3} label="Loading quick replies" />}
        {from.failed && <LoadError what="quick replies" onRetry={from.reload} />}
        {isNew && editor()}
        {from.data && replies.length === 0 && !isNew && <p>No quick replies yet.</p>}
        {replies.length > 0 && (
          <ul className="kivo-quick-replies" aria-label="Quick replies">
            {replies.map(row)}
          </ul>
        )}
        <ErrorLine>{change.error}</ErrorLine>
      </CardBody>
    </SettingsSection>
  )
}
