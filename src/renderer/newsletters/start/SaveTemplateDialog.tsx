/*
 * Saves a newsletter's design and words as a template, in steps that start one another. Save
 * checks the name and then reads the current templates. A free name is stored at once, while a
 * taken one switches the dialog to the question about the clash. From there, Keep both stores
 * under a second name and Replace overwrites the existing template. If that template has changed
 * meanwhile, the check runs again.
 */
import { Button } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import type { NewsletterTemplate, TemplateSource } from '#shared/newsletters/newsletters.ts'
import { cleanTemplateName, TEMPLATE_NAME_MAX, templateNameProblem } from '#shared/newsletters/templateName.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { TemplateNameField } from './TemplateNameField.tsx'
import { keepBothName, reloadTemplates, templateNameClash } from './useTemplates.ts'

interface SaveTemplateDialogProps {
  source: TemplateSource
  defaultName: string
  onClose: () => void
  onSaved: (how: 'saved' | 'replaced') => void
}

/**
 * The template that has the name, and the whole list it was found in, which is needed to work out
 * a second name.
 */
interface Clash {
  existing: NewsletterTemplate
  others: readonly NewsletterTemplate[]
}

const WORDS = {
  failure: 'That didn’t work. Try again.',
  codes: { NOT_SENT: 'You’re offline. Try again when you’re back online.' },
}

/** Keeps a newsletter's design and words. A name that is taken is asked about. */
export function SaveTemplateDialog({ source, defaultName, onClose, onSaved }: SaveTemplateDialogProps) {
  // Cuts by code points, not by UTF-16 units, so an emoji at the limit is kept whole or dropped,
  // never halved. This runs once, when the dialog opens.
  const [name, setName] = useState(() => Array.from(defaultName).slice(0, TEMPLATE_NAME_MAX).join(''))
  const [tried, setTried] = useState(false)
  const [clash, setClash] = useState<Clash | null>(null)
  const cleaned = cleanTemplateName(name)
  const problem = templateNameProblem(name)
  const { newsletters } = window.kivo

  const storing = useAction((as: string) => newsletters.saveTemplate({ name: as, from: source }), {
    ...WORDS,
    check: reloadTemplates,
    inline: true,
    onDone: () => {
      void reloadTemplates()
      onSaved('saved')
    },
  })
  /** The names are read anew, since a colleague may have taken this one. */
  const checking = useAction(
    async () => {
      const answer = await newsletters.templates()
      // Success hands on the bare list that onDone searches; a failure goes on whole, with its
      // code.
      return answer.ok ? answer.templates : answer
    },
    {
      ...WORDS,
      check: null,
      inline: true,
      onDone: (templates) => {
        // An imported design has no words that could be replaced.
        const existing = templateNameClash(templates, cleaned)
        if (existing) setClash({ existing, others: templates })
        else storing.run(cleaned)
      },
    },
  )
  const replacing = useAction(
    async ({ id, version }: NewsletterTemplate) => {
      // Sends the version that the check read. After DESIGN_CHANGED, the new check puts the
      // current version into the clash, so the next Replace uses that one, or stores the template
      // as new if the name is free by then.
      const answer = await newsletters.replaceTemplate(id, version, source)
      void reloadTemplates()
      // The next try meets the colleague's version.
      if (!answer.ok && answer.code === 'DESIGN_CHANGED') checking.run()
      return answer
    },
    { ...WORDS, check: null, inline: true, onDone: () => onSaved('replaced') },
  )
  const busy = storing.busy || replacing.busy || checking.busy
  // Three actions share one place for errors, and the first one that has an error is shown.
  const error = storing.error ?? replacing.error ?? checking.error

  function save() {
    setTried(true)
    // Nothing is stored from here directly; the check's onDone decides between storing and asking.
    if (!problem) checking.run()
  }

  if (clash) {
    const { existing, others } = clash
    const second = keepBothName(others, cleaned)
    // Only templates of one's own can be replaced. For others, Replace is missing and Keep both
    // becomes the primary button.
    const isOwn = existing.origin === 'my_template'
    return (
      <Dialog
        title="This name is taken"
        busy={busy}
        error={error}
        onClose={onClose}
        footer={
          <>
            <Button disabled={busy} onClick={onClose}>
              Cancel
            </Button>
            <Button type={isOwn ? 'default' : 'primary'} disabled={busy} onClick={() => storing.run(second)}>
              Keep both
            </Button>
            {isOwn && (
              <Button type="primary" disabled={busy} onClick={() => replacing.run(existing)}>
                {busy ? 'Saving…' : 'Replace'}
              </Button>
            )}
          </>
        }
      >
        A template called <strong>{existing.name}</strong> already exists.{' '}
        {isOwn && 'Replace keeps its name and puts this design and these words in it. '}
        Keep both saves this one as <strong>{second}</strong>.
      </Dialog>
    )
  }
  return (
    <Dialog
      title="Save as my template"
      busy={busy}
      action={{ label: 'Save template', busyLabel: 'Saving…', onClick: save }}
      onClose={onClose}
    >
      <TemplateNameField
        name={name}
        error={(tried && problem) || error}
        hint="Keeps this design and its words for next time. Owners and admins see it under My templates."
        onChange={(next) => {
          setName(next)
          // Replacing isn't cleared, as it runs only from the clash question, and that never leads
          // back to this field.
          for (const action of [storing, checking]) action.clear()
        }}
      />
    </Dialog>
  )
}
