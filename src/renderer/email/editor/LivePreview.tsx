/*
 * Shows an e-mail as rendered elsewhere, at phone or desktop width and in a light or dark scheme,
 * with lines about the client details it lacks. Content and the missing-details switch form a
 * request; after a pause it is sent, and the newest answer replaces what is shown. Width and
 * scheme affect just the display and cause no new request. While an answer is awaited or after a
 * failure, the last good preview stays on screen.
 */
import './livePreview.css'
import { Checkbox } from 'antd'
import { useEffect, useMemo, useState } from 'react'

import { CLIENT_DETAIL_FIELDS, SAMPLE_CLIENT, type EmailBlockSpec } from '#shared/email/email.ts'
import {
  PREVIEW_OFFLINE,
  type EmailPreview,
  type EmailPreviewRequest,
  type SecureContent,
} from '#shared/email/emailTemplates.ts'
import { thrownText } from '#ui/errText.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { ServerHtmlFrame } from '#ui/ServerHtmlFrame.tsx'

import { missingFieldLines } from './blockWords.ts'

const DEBOUNCE_MS = 400
/**
 * The keys are also the values of the size switch, so a size added here needs an entry in `SIZES`
 * to be selectable.
 */
const WIDTHS = { phone: 375, desktop: 600 }
const OFFLINE_TEXT = 'You’re offline. The preview comes back when you’re connected.'
const ERROR_TEXT = 'Preview isn’t available right now.'
/**
 * Begins with a space because it directly follows one of the two sentences above.
 */
const KEPT_TEXT = ' Your changes are saved on this computer.'

const SIZES = [
  { value: 'phone', label: 'Phone' },
  { value: 'desktop', label: 'Desktop' },
] as const
const SCHEMES = [
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
] as const

/**
 * Has no tag field; the code tells the two forms apart by which key is present, so an object
 * should carry one of them.
 */
export type PreviewContent = { spec: EmailBlockSpec; subject: string | null } | { secure: SecureContent }

interface LivePreviewProps {
  /** Keep its identity while nothing changes: each new object is rendered anew. */
  content: PreviewContent
  /** In place of the templates' own preview. Must keep its identity. */
  preview?: ((request: EmailPreviewRequest) => Promise<EmailPreview>) | undefined
  /** Whether this computer keeps what isn't saved yet. */
  isKept?: boolean
}

/**
 * Defined once outside the component to keep its identity. A function created on each render would
 * make a new request each time, restart the timer and never let the loading state end.
 */
const templatePreview = (request: EmailPreviewRequest) => window.kivo.emailTemplates.preview(request)

/**
 * Keeps the answer together with the words it was made from. While a newer edit waits for its
 * answer, the missing-detail lines thus still match the preview on screen.
 */
interface Shown {
  preview: EmailPreview
  spec: EmailBlockSpec
}

/** The e-mail as the service renders it for a sample client. */
export function LivePreview({ content, preview = templatePreview, isKept = true }: LivePreviewProps) {
  const [size, setSize] = useState<keyof typeof WIDTHS>('desktop')
  const [scheme, setScheme] = useState<'light' | 'dark'>('light')
  // When ticked, the request names every client detail field as empty, which shows the fallbacks
  // at work.
  const [missing, setMissing] = useState(false)
  const { shown, loading, problem } = useRendered(content, missing, preview)
  const lines = useMemo(() => (shown ? missingFieldLines(shown.spec, shown.preview.missingFields) : []), [shown])

  return (
    <section className="kivo-live-preview" aria-label="Preview">
      <div className="kivo-live-preview__bar">
        <SegmentedControl aria-label="Screen size" options={SIZES} value={size} onChange={setSize} />
        <SegmentedControl aria-label="Appearance" options={SCHEMES} value={scheme} onChange={setScheme} />
        <Checkbox checked={missing} onChange={({ target }) => setMissing(target.checked)}>
          Missing details
        </Checkbox>
      </div>
      <p className="kivo-text-quiet">
        Filled for {SAMPLE_CLIENT.name} (sample)
        {loading && shown && ' · Updating…'}
      </p>
      {problem && (
        <p className="kivo-live-preview__problem" role="status">
          {problem === 'offline' ? OFFLINE_TEXT : ERROR_TEXT}
          {isKept && KEPT_TEXT}
        </p>
      )}
      {lines.length > 0 && (
        <ul className="kivo-text-quiet kivo-live-preview__missing" aria-label="Missing details">
          {lines.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
      <div className="kivo-live-preview__stage" data-device={size} data-kivo-scheme={scheme}>
        {shown ? (
          <ServerHtmlFrame
            html={shown.preview.html}
            title="Email preview"
            className="kivo-live-preview__frame"
            width={WIDTHS[size]}
          />
        ) : (
          <p role="status">{problem ? '' : 'Loading the preview…'}</p>
        )}
      </div>
    </section>
  )
}

/** Asks once after each pause in editing; an answer that is no longer the newest is dropped. */
function useRendered(content: PreviewContent, missing: boolean, preview: NonNullable<LivePreviewProps['preview']>) {
  const [shown, setShown] = useState<Shown | null>(null)
  const [problem, setProblem] = useState<'offline' | 'error' | null>(null)
  // The request that was last finished, whether it succeeded or failed. Comparing it by identity
  // makes loading true in the very render in which the request changes, and also at the start,
  // when this is null.
  const [settled, setSettled] = useState<object | null>(null)
  // Isn't sent anywhere. Counting up gives the request a new identity, and so asks again with
  // unchanged content once the connection is back.
  const [reconnected, setReconnected] = useState(0)
  const request = useMemo(
    () => ({ content, emptyFields: missing ? [...CLIENT_DETAIL_FIELDS] : [], preview, reconnected }),
    [content, missing, preview, reconnected],
  )

  useEffect(() => {
    const retry = () => setReconnected((times) => times + 1)
    window.addEventListener('online', retry)
    return () => window.removeEventListener('online', retry)
  }, [])

  useEffect(() => {
    // Belongs to this run of the effect alone. If request A is still under way when an edit
    // creates B, the cleanup sets A's flag to false, and A's late answer can't overwrite B's.
    let newest = true
    async function render() {
      try {
        // Thrown rather than set directly, so being offline here and an offline error from the
        // preview call end in the same branch below.
        if (!navigator.onLine) throw new Error(PREVIEW_OFFLINE)
        const { emptyFields } = request
        const made =
          'secure' in request.content
            ? await window.kivo.emailTemplates.previewSecure({ secure: request.content.secure, emptyFields })
            : await request.preview({ ...request.content, emptyFields })
        if (!newest) return
        setShown({ preview: made, spec: specOf(request.content) })
        setProblem(null)
      } catch (error) {
        // Leaves `shown` as it is, so the old preview stays under the message. The marker is
        // searched for within the text, so words around it do no harm.
        if (newest) setProblem(thrownText(error).includes(PREVIEW_OFFLINE) ? 'offline' : 'error')
      }
      // Reached after a failure as well; otherwise "Updating…" would stay beside the error.
      if (newest) setSettled(request)
    }
    // Each change restarts the wait. Edits at 0, 200 and 300 ms lead to one request, at 700 ms.
    const timer = setTimeout(() => void render(), DEBOUNCE_MS)
    return () => {
      // The flag covers a request that has already been sent, and clearing the timer covers one
      // that hasn't.
      newest = false
      clearTimeout(timer)
    }
  }, [request])

  return { shown, problem, loading: settled !== request }
}

/** The words of a secure message in the form that the missing details are read from. */
const specOf = (content: PreviewContent): EmailBlockSpec =>
  'spec' in content
    ? content.spec
    : { v: 1, style: { font: 'sans', logo: false }, blocks: [{ type: 'text', text: content.secure.body }] }
