/*
 * Leads through putting a form on a website: pick a site, copy its code, paste it. The list of
 * websites settles which one is selected, and each new selection asks useEmbedCode for that site's
 * code, which also allows the site to show the form. The code comes in two shapes, script and
 * iframe, and switching between them needs no new request. The copy button, the e-mail and the
 * preview all use the shape that is shown.
 */
import { Select } from 'antd'
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'

import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { emailStepsBody, hasOrigin, originForDomain } from '#renderer/formspec/edit/formSharing.ts'
import type { FormRow, PracticeWebsite } from '#shared/forms/forms.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { errText } from '#ui/errText.ts'
import { ArrowLeftIcon, MailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AddWebsite } from './AddWebsite.tsx'
import { useEmbedCode } from './useEmbedCode.ts'

interface WebsitePanelProps {
  form: FormRow
  onBack: () => void
  onChanged: () => void
}

/**
 * Prefers a site that may already show the form, then the practice's primary one, then the first
 * in the list. If none is allowed and the second of three is primary, the second is taken. An
 * empty list gives undefined.
 */
function firstChoice(websites: PracticeWebsite[], origins: string[]): PracticeWebsite | undefined {
  const isAllowed = ({ domain }: PracticeWebsite) => hasOrigin(origins, originForDomain(domain))
  return websites.find(isAllowed) ?? websites.find(({ is_primary }) => is_primary) ?? websites[0]
}

export function WebsitePanel({ form, onBack, onChanged }: WebsitePanelProps) {
  const confirm = useConfirm()
  const openLink = useOpenLink()
  const load = useLoad({
    key: ['formBuilder', 'websites'],
    load: async () => (await window.kivo.forms.domains()).domains,
  })
  // Kept as it was on opening. Making a code changes the form's allowed origins, and working out
  // the first choice from the newer ones could move the selection while someone is reading the
  // code.
  const [originsAtStart] = useState(form.allowed_origins)
  // Null until someone picks or adds a site. Until then the first choice applies.
  const [chosen, setChosen] = useState<string | null>(null)
  const [adding, setAdding] = useState(false)
  const [isFrame, setIsFrame] = useState(false)
  const { code, error, getCode } = useEmbedCode(form, onChanged)

  const websites = load.data
  // Undefined while the list loads and when it is empty, in which case no code is asked for.
  const website = chosen ?? (websites && firstChoice(websites, originsAtStart)?.domain)
  // Empty while the code is being made and after a failure. The buttons for copying and e-mailing
  // are disabled by it.
  const shown = (isFrame ? code?.iframe_snippet : code?.script_snippet) ?? ''
  // getCode is a new function on every render and sets state. As a dependency of the effect it
  // would start a request after each render, without end; the effect event reads the newest one
  // instead.
  const makeCode = useEffectEvent((domain: string) => void getCode(domain))
  // Runs when the selected domain changes, including the first time the list arrives. Picking the
  // same site again asks for nothing.
  useEffect(() => {
    if (website) makeCode(website)
  }, [website])

  async function added(domain: string) {
    // Reloads before selecting, so the new domain is among the options by the time it becomes the
    // value.
    await load.reload()
    setAdding(false)
    setChosen(domain)
  }
  // A new code ends the old one on every site, not just the selected one, so it is never made
  // without a confirmation.
  async function renew(domain: string) {
    const isSure = await confirm({
      title: 'Make a new code?',
      text: 'Every website that shows this form stops showing it. Each published code must be pasted again, on every site, with the new one.',
      confirmLabel: 'Make a new code',
      danger: true,
    })
    // The second argument asks for a rotated code; the other calls of getCode leave it out and
    // don't rotate.
    if (isSure) void getCode(domain, true)
  }
  function emailSteps(domain: string) {
    // Both parts are encoded on their own. An & or a line break in the form's name or in the code
    // would otherwise end the field or break the link.
    const subject = encodeURIComponent(`Add our ${form.name} form to ${domain}`)
    // The link names no recipient, so the user fills that in. The body holds the shape of code
    // that is on screen.
    openLink(`mailto:?subject=${subject}&body=${encodeURIComponent(emailStepsBody(form.name, domain, shown))}`)
  }

  // A failed list goes first, since without it there may be no site to make a code for. Each
  // failure brings its own retry, so the button repeats the step that failed. The retry for the
  // code doesn't rotate it, even if the failed request did.
  const failure = load.failed
    ? { text: errText(load.error, 'Your websites couldn’t load. Try again.'), retry: () => void load.reload() }
    : error && website && { text: error, retry: () => void getCode(website) }

  return (
    <div className="kivo-share-dialog">
      <LinkButton icon={<ArrowLeftIcon size={16} />} autoFocus onClick={onBack}>
        Back
      </LinkButton>
      <ol className="kivo-share-dialog__steps">
        <Step title="Which website?">
          {websites && websites.length > 0 && (
            <Select<string>
              className="kivo-share-dialog__select"
              aria-label="Which website?"
              options={websites.map(({ domain }) => ({ value: domain, label: domain }))}
              value={website ?? null}
              onChange={setChosen}
            />
          )}
          {websites?.length === 0 ? (
            <p>Add your website first.</p>
          ) : (
            !adding && (
              <p>
                The form will only show up on this site.{' '}
                {websites && <LinkButton onClick={() => setAdding(true)}>Add another website</LinkButton>}
              </p>
            )
          )}
          {(adding || websites?.length === 0) && <AddWebsite onAdded={added} />}
        </Step>
        <Step title="Copy this code">
          {failure && (
            <ErrorLine>
              {failure.text} <LinkButton onClick={failure.retry}>Try again</LinkButton>
            </ErrorLine>
          )}
          <pre className="kivo-share-dialog__snippet" aria-label="Website code" tabIndex={0}>
            {shown || (website && !failure ? 'Making the code…' : ' ')}
          </pre>
          <div className="kivo-flow-row">
            <CopyButton text={shown} label="Copy code" look="filled" withIcon disabled={!shown} />
            <LinkButton disabled={!code} onClick={() => setIsFrame(!isFrame)}>
              {isFrame ? 'Use the script instead' : 'Use an iframe instead'}
            </LinkButton>
          </div>
          <p>
            {isFrame
              ? 'Use this if your website builder doesn’t accept the script.'
              : 'Only if your website builder doesn’t accept code like this.'}
          </p>
        </Step>
        <Step title="Paste it where you want the form">
          <p>In your website editor, add a “code” or “HTML” block to the page and paste it in.</p>
        </Step>
      </ol>
      <div className="kivo-share-dialog__helper">
        <MailIcon size={18} />
        <p>
          <strong>Someone else looks after your website?</strong> Email them these steps and the code.
        </p>
        <ActionButton disabled={!shown || !website} onClick={() => website && emailSteps(website)}>
          Email steps
        </ActionButton>
      </div>
      {code && website && (
        <p className="kivo-share-dialog__renew">
          Code copied by someone who shouldn’t have it?{' '}
          <LinkButton tone="urgent" onClick={() => void renew(website)}>
            Make a new code
          </LinkButton>
        </p>
      )}
    </div>
  )
}

/**
 * One item of the ordered list, which supplies the number.
 */
function Step({ title, children }: { title: string; children: ReactNode }) {
  return (
    <li>
      <h3>{title}</h3>
      {children}
    </li>
  )
}
