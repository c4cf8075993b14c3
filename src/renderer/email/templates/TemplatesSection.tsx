/*
 * Shows the practice's email templates as a table and swaps the whole section for an editor while
 * an admin has one open. The list is loaded once through useLoad with polling off, so closing the
 * editor is what fetches it again. What was loaded feeds both views: the table takes the
 * templates, the editor takes the fields that may be inserted. Which of the empty, offline, error
 * and filled states appears is decided from the loaded list alone.
 */
import { useState } from 'react'

import './templatesSection.css'
import { SectionHead } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { MEMBER_NOTE, type EmailTemplate, type TemplateList } from '#shared/email/emailTemplates.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { Table, TableName } from '#ui/page/Table.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import { TemplateEditor } from './TemplateEditor.tsx'
import { editedLabel, sendsAsLabel, STARTERS, TEMPLATES_COPY, usedInLabel, visibleTemplates } from './templateWords.ts'

const COPY = TEMPLATES_COPY

export function TemplatesSection({ session, admin, onOpenSection }: SectionProps) {
  const saved = useSaved()
  // With polling off, a change made in the editor would not show in the table unless backToList
  // asked for a reload.
  const list = useLoad({
    key: ['email', 'templates'],
    load: () => window.kivo.emailTemplates.list(),
    live: { pollMs: false },
  })
  /** The open template; null while the list shows. */
  const [open, setOpen] = useState<{ template: EmailTemplate | null } | null>(null)
  // Clears the open template first, so the table returns at once with the earlier rows while the
  // reload runs unawaited behind it.
  const backToList = () => {
    setOpen(null)
    void list.reload()
  }

  // The outer null means that no editor is open, while an object holding a null template means a
  // new one. That is why the wrapper object is tested here and not the template inside it.
  if (open && admin) {
    return (
      <TemplateEditor
        template={open.template}
        fields={list.data && 'fields' in list.data ? list.data.fields : null}
        userEmail={session.user_email}
        onClose={backToList}
        onSaved={saved}
        onArchived={() => {
          // Archiving counts as a save for the notice, and then leaves the editor, since the
          // template it was editing is gone from the list.
          saved()
          backToList()
        }}
      />
    )
  }

  return (
    <div className="kivo-templates-section">
      <div className="kivo-templates-section__head">
        <SectionHead title={COPY.title} sub={COPY.sub} />
        {admin && list.data?.state === 'ok' && (
          <ActionButton look="filled" onClick={() => setOpen({ template: null })}>
            <PlusIcon size={16} />
            New template
          </ActionButton>
        )}
      </div>
      <Loaded from={list} what="templates">
        {(found) => (
          <Templates
            list={found}
            admin={admin}
            onOpen={(template) => setOpen({ template })}
            onSetUp={() => onOpenSection('email')}
            onRetry={list.reload}
          />
        )}
      </Loaded>
    </div>
  )
}

interface TemplatesProps {
  list: TemplateList
  admin: boolean
  onOpen: (template: EmailTemplate) => void
  onSetUp: () => void
  onRetry: () => unknown
}

function Templates({ list, admin, onOpen, onSetUp, onRetry }: TemplatesProps) {
  // Called before the early return below, because hooks must run in the same order on each render.
  const now = useNow()
  const setUp = <ActionButton onClick={onSetUp}>{COPY.setUp}</ActionButton>
  if (list.state === 'not_set_up') {
    return (
      <div className="kivo-card kivo-templates-section__empty">
        <p>{COPY.notSetUp}</p>
        {setUp}
      </div>
    )
  }

  // Offline rows come from an earlier load, so names are plain text then, even for an admin, and
  // no editor can be opened from them.
  const offline = list.state === 'offline'
  // A missing list stays falsy and leads to the load error, whereas an empty one leads to the card
  // with the starters. A list holding nothing but archived templates also ends up empty here.
  const templates = list.templates && visibleTemplates(list.templates)
  return (
    <>
      {offline && <Hint>{COPY.offline}</Hint>}
      {!admin && <Hint>{MEMBER_NOTE}</Hint>}
      {!templates && <LoadError what="templates" onRetry={onRetry} />}
      {templates?.length === 0 && (
        <div className="kivo-card kivo-templates-section__empty">
          <p>
            <strong>No templates yet.</strong> When email is set up, Kivo adds four starters you can change:
          </p>
          <ul>
            {STARTERS.map(({ name, sendsAs, about }) => (
              <li key={name}>
                <strong>{name}</strong> {sendsAsLabel(sendsAs)}. {about}
              </li>
            ))}
          </ul>
          {setUp}
        </div>
      )}
      {templates && templates.length > 0 && (
        <Table
          className="kivo-templates-section__table"
          label="Email templates"
          columns={['Name', 'Used in', 'Sends as', 'Edited']}
        >
          {templates.map((template) => (
            <tr key={template.id}>
              <td>
                {admin && !offline ? (
                  <TableName onClick={() => onOpen(template)}>{template.name || 'Untitled'}</TableName>
                ) : (
                  template.name || 'Untitled'
                )}
              </td>
              <td>{usedInLabel(template.used_in)}</td>
              <td>{sendsAsLabel(template.sends_as)}</td>
              <td>{editedLabel(template, now.getTime())}</td>
            </tr>
          ))}
        </Table>
      )}
    </>
  )
}
