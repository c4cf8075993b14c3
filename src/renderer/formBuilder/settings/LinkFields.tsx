/*
 * Shows the form's public link and lets its last part be changed. The draft decides what is on
 * screen: null shows the link, and any string shows the edit form. What is typed is normalised on
 * each render, and both the check and the save use that result, not the raw text. A new link is
 * stored only after the user has confirmed that the old one will stop working.
 */
import { Button, Input } from 'antd'
import { useState } from 'react'

import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { displayLink } from '#renderer/formspec/edit/formSharing.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Field } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { normalizeSlug, slugProblem } from './formSettings.ts'
import { useFormRecord } from './useFormRecord.ts'

interface LinkFieldsProps {
  form: FormRow
  otherSlugs: string[]
  onServerChange: () => Promise<void>
}

/** "…/f/willow/" */
const prefixOf = (url: string) => `…${new URL(url).pathname.replace(/[^/]*$/, '')}`

export function LinkFields({ form, otherSlugs, onServerChange }: LinkFieldsProps) {
  const confirm = useConfirm()
  const record = useFormRecord(form, onServerChange)
  const [draft, setDraft] = useState<string | null>(null)
  const { hosted_url: url, form_slug: current } = form
  const slug = normalizeSlug(draft ?? '')
  // The form's current slug skips the check, so opening the editor without changing anything shows
  // no error.
  const problem = slug === current ? null : slugProblem(slug, otherSlugs)

  async function save() {
    if (problem) return
    // The text may differ and still normalise to the current slug. Then there is nothing to store,
    // and the editor closes without asking.
    if (slug === current) return setDraft(null)
    const isSure = await confirm({
      title: 'Change the link?',
      text: (
        <>
          The old link stops working, also where it’s printed or saved as a QR code.
          {url && <NeededBy thing={{ kind: 'formLink', id: url }} />}
        </>
      ),
      confirmLabel: 'Change link',
    })
    // The editor closes only when the change was confirmed and stored. After a refusal or a failed
    // save the typed text stays for another try.
    if (isSure && (await record.attempt({ form_slug: slug }, 'Link changed'))) setDraft(null)
  }

  // Compares with null because an emptied field is still being edited; a plain falsy test would
  // close the editor as soon as the text was cleared.
  if (draft === null) {
    return (
      <>
        <p className="kivo-form-settings__url">
          {url ? displayLink(url) : 'The form gets its link when you publish it.'}
        </p>
        <div className="kivo-form-settings__person">
          {url && <CopyButton text={url} label="Copy link" />}
          <LinkButton onClick={() => setDraft(current ?? '')}>Change the link</LinkButton>
        </div>
      </>
    )
  }
  return (
    <form
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        void save()
      }}
    >
      <Field label="Link" announce {...(problem && { error: problem })}>
        {(control) => (
          <Input
            {...control}
            autoFocus
            spellCheck={false}
            prefix={url && prefixOf(url)}
            value={draft}
            onChange={({ target }) => setDraft(target.value)}
          />
        )}
      </Field>
      {!problem && slug !== draft && <Hint>Saved as {slug}</Hint>}
      <div className="kivo-form-settings__person">
        <Button htmlType="submit" disabled={!!problem} loading={record.busy}>
          Save link
        </Button>
        <LinkButton disabled={record.busy} onClick={() => setDraft(null)}>
          Cancel
        </LinkButton>
      </div>
    </form>
  )
}
