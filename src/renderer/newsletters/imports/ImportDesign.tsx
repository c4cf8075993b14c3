import { Input } from 'antd'

import './importDesign.css'
import { useId, useState } from 'react'

import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { ForeignHtmlFrame } from '#renderer/newsletters/ForeignHtmlFrame.tsx'
import { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import {
  COULDNT_CHECK,
  IMPORT_NAME_MAX,
  importErrorView,
  importNameFor,
  preCheck,
  type ImportCheck,
  type SavedImport,
} from '#shared/newsletters/designImports.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { createLatest } from '#ui/createLatest.ts'
import { Field } from '#ui/Field.tsx'
import { AlertTriangleIcon, CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useMounted } from '#ui/useMounted.ts'

import { importPrompt } from './importPrompt.ts'

const ALT_TEXT_KEY = 'alt_text'
const CANT_OPEN = 'That file couldn’t be opened. Try again.'
const couldntCheck = (message: string): ImportCheck => ({ state: 'couldnt_check', message })

interface ImportDesignProps {
  /** Starts the newsletter. `addAlt` opens it at the images that lack a description. */
  onUsed: (design: SavedImport, addAlt: boolean) => Promise<unknown>
}

export function ImportDesign({ onUsed }: ImportDesignProps) {
  const details = useBusinessDetails()
  const pasteId = useId()
  const isMounted = useMounted()
  const [latest] = useState(createLatest)
  const [html, setHtml] = useState('')
  const [name, setName] = useState('Imported design')
  const [check, setCheck] = useState<ImportCheck | null>(null)
  const [checking, setChecking] = useState(false)
  const prompt = importPrompt(details.data ?? null)

  const using = useAction(
    async (addAlt: boolean) => {
      const saved = await window.kivo.designImports.save(html, importNameFor(name))
      if (!isMounted()) return saved
      if (saved.ok) await onUsed(saved.design, addAlt)
      else if (saved.check.state !== 'couldnt_check') setCheck(saved.check)
      return saved
    },
    { check: ['newsletters', 'designs'], inline: true, failure: 'The design wasn’t saved. Try again.' },
  )

  /** An answer about an earlier paste must never show over this one. */
  function paste(text: string) {
    latest()
    setHtml(text)
    setCheck(null)
    setChecking(false)
    using.clear()
  }

  async function runCheck(text: string) {
    const isLatest = latest()
    using.clear()
    const known = preCheck(text)
    setCheck(known)
    if (known) return
    setChecking(true)
    const answer = await window.kivo.designImports.check(text).catch(() => couldntCheck(COULDNT_CHECK))
    if (!isLatest()) return
    setCheck(answer)
    setChecking(false)
  }

  const picking = useAction(async () => {
    const file = await window.kivo.designImports
      .pickFile()
      .catch(() => ({ ok: false as const, check: couldntCheck(CANT_OPEN) }))
    if (file.ok) {
      paste(file.html)
      void runCheck(file.html)
    } else if ('check' in file) {
      latest()
      setCheck(file.check)
    }
  })

  const idle = !checking && !using.busy && !picking.busy
  const view = check && importErrorView(check)
  return (
    <div className="kivo-import-design">
      <section className="kivo-card" aria-label="Get a design made with any AI">
        <h2 className="kivo-text-heading">Get a design made with any AI</h2>
        <p className="kivo-text-quiet">
          Copy this prompt into any AI, say what the email is for, then paste the HTML it gives you below.
        </p>
        <p className="kivo-import-design__prompt" role="group" aria-label="The prompt">
          {prompt}
        </p>
        <CopyButton
          text={prompt}
          label="Copy prompt"
          copiedName="The prompt is on the clipboard."
          look="tinted"
          disabled={details.loading}
        />
      </section>

      <section className="kivo-card" aria-label="Your design">
        <label className="kivo-field__label" htmlFor={pasteId}>
          Paste the HTML
        </label>
        <Input.TextArea
          id={pasteId}
          rows={12}
          spellCheck={false}
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="off"
          placeholder="<!doctype html>…"
          disabled={using.busy}
          value={html}
          onChange={({ target }) => paste(target.value)}
        />
        <p className="kivo-text-quiet">
          Up to 100 KB. Kivo removes anything that isn’t safe in email before you see a preview.
        </p>
        <div className="kivo-import-design__line">
          <ActionButton look="filled" disabled={!idle || !html.trim()} onClick={() => void runCheck(html)}>
            {checking ? 'Checking…' : 'Check design'}
          </ActionButton>
          <ActionButton disabled={!idle} onClick={picking.run}>
            Upload a file
          </ActionButton>
        </div>
      </section>

      <div className="kivo-import-design__result" aria-live="polite">
        {checking && <p role="status">Checking…</p>}
        {view && (
          <section className="kivo-card" role={view.asIs ? undefined : 'alert'}>
            <h2 className="kivo-text-heading">{view.title}</h2>
            <p>{view.text}</p>
            {view.retry && (
              <LinkButton disabled={!idle} onClick={() => void runCheck(html)}>
                Try again
              </LinkButton>
            )}
          </section>
        )}
        {check?.state === 'checked' && (
          <Changes check={check} name={name} busy={using.busy} error={using.error} onName={setName} onUse={using.run} />
        )}
      </div>
    </div>
  )
}

interface ChangesProps {
  check: Extract<ImportCheck, { state: 'checked' }>
  name: string
  busy: boolean
  error: string | null
  onName: (name: string) => void
  onUse: (addAlt: boolean) => void
}

function Changes({ check, name, busy, error, onName, onUse }: ChangesProps) {
  const { report, noAreas, hasFix, imageWarning } = check
  const ready = hasFix ? 'Your design is ready. One thing is worth fixing first.' : 'Your design is ready.'
  return (
    <section className="kivo-card kivo-import-design__changes" aria-label="What we changed">
      <h2 className="kivo-text-heading">What we changed</h2>
      <p>{noAreas ? 'Fields can’t be edited in this design, but you can still use it.' : ready}</p>
      <ul aria-label="What we changed">
        {report.map(({ key, text, tone }) => (
          <li key={key} data-tone={tone}>
            {tone === 'fix' ? <AlertTriangleIcon size={16} /> : <CheckIcon size={16} />}
            {text}
            {key === ALT_TEXT_KEY && (
              <LinkButton disabled={busy} onClick={() => onUse(true)}>
                Add it
              </LinkButton>
            )}
          </li>
        ))}
      </ul>
      {imageWarning && <p className="kivo-text-quiet">{imageWarning}</p>}
      <ForeignHtmlFrame className="kivo-import-design__frame" html={check.cleanedHtml} title="The cleaned design" />
      <Field label="Name" announce error={error}>
        {(control) => (
          <Input
            {...control}
            maxLength={IMPORT_NAME_MAX}
            value={name}
            onChange={({ target }) => onName(target.value)}
          />
        )}
      </Field>
      <div>
        <ActionButton look="filled" busy={busy} onClick={() => onUse(false)}>
          {busy ? 'Saving…' : noAreas ? 'Use it as it is' : 'Use this design'}
        </ActionButton>
      </div>
    </section>
  )
}
