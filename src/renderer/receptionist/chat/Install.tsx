/*
 * Shows the code to paste into the practice's website, the websites the chat is listed for and
 * where to paste in some site builders. Install turns the website from the practice details into a
 * host and hands it to Websites, which shows it as a fixed entry above the ones stored in
 * allowed_domains. Code and Websites both read the shared config; only the text being typed and
 * the message about it are local state.
 */
import { Input } from 'antd'

import './install.css'
import { useState } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { textsIn } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'

import { FieldError } from './ChatFields.tsx'
import { useChatSetup } from './chatSetup.ts'
import { embedSnippet } from './embedSnippet.ts'
import { cleanDomain, hostOf } from './websiteHost.ts'

/**
 * Counts the stored domains only. The practice's own website comes on top, so a full list can show
 * 11 entries.
 */
const MAX_DOMAINS = 10

const BUILDERS = [
  { name: 'Squarespace', place: 'Settings › Advanced › Code Injection, then paste into Footer.' },
  { name: 'Wix', place: 'Settings › Custom Code › Add Custom Code. Choose All pages and Body - end.' },
  { name: 'WordPress', place: 'Use a header and footer code plugin and paste into the footer.' },
]

/** The code that puts the chat on the practice's website, and where it works. */
export function Install({ website }: { website: string | undefined }) {
  return (
    <>
      <Code />
      <Websites own={hostOf(website)} />
      <Labelled label="Help">
        <dl className="kivo-install__help">
          {BUILDERS.map(({ name, place }) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{place}</dd>
            </div>
          ))}
        </dl>
      </Labelled>
    </>
  )
}

function Code() {
  const { widget_id: id } = useChatSetup().config
  // Null without a widget id. The hint below tells the two empty cases apart: no id means the chat
  // must be turned on first, while an id without a snippet can't be solved by the user and points
  // to support.
  const snippet = id ? embedSnippet(kivoConfig.formsUrl, id) : null
  return (
    <Labelled label="Paste this before </body> on every page of your website.">
      {snippet ? (
        <>
          <pre className="kivo-install__code" role="group" aria-label="Chat code" tabIndex={0}>
            {snippet}
          </pre>
          <span>
            <CopyButton text={snippet} label="Copy code" look="tinted" withIcon />
          </span>
        </>
      ) : (
        <Hint>{id ? 'The chat’s code can’t be shown. Contact support.' : 'Turn the chat on to get its code.'}</Hint>
      )}
    </Labelled>
  )
}

function Websites({ own }: { own: string }) {
  const { config, save, readOnly } = useChatSetup()
  const [typed, setTyped] = useState('')
  const [problem, setProblem] = useState<string | null>(null)
  // Derived from the config on each render, so the list changes when the config does and not at
  // the click itself.
  const domains = textsIn(config.allowed_domains)

  // The order picks the most useful message. With ten domains stored, typing one of them again
  // gives "already on the list" and not the limit, because duplicates are tested first. The
  // practice's own host counts as a duplicate too, though it isn't in the stored list.
  function problemWith(domain: string | null): string | null {
    if (!domain) return 'Enter a domain, like example.com.'
    if (domain === own || domains.includes(domain)) return 'That website is already on the list.'
    return domains.length >= MAX_DOMAINS ? `Up to ${MAX_DOMAINS} more websites.` : null
  }
  function add() {
    // The cleaned form is what gets compared and stored, so duplicates are judged on that form and
    // not on the spelling typed.
    const domain = cleanDomain(typed)
    const found = problemWith(domain)
    setProblem(found)
    // A null domain already yields a problem, so the second test changes nothing at run time; it
    // tells TypeScript that domain is a string from here on.
    if (found || !domain) return
    setTyped('')
    // The patch carries the whole list and not just the new entry, as the remove button does with
    // its filtered list. The field has been emptied by now and isn't refilled if the save fails.
    void save({ allowed_domains: [...domains, domain] })
  }

  return (
    <Labelled label="Websites">
      <ul className="kivo-install__websites">
        {own && (
          <li>
            {own} <small>From Practice details</small>
          </li>
        )}
        {domains.map((domain) => (
          <li key={domain}>
            {domain}
            <ActionButton
              look="icon"
              aria-label={`Remove ${domain}`}
              title={`Remove ${domain}`}
              disabled={readOnly}
              onClick={() => void save({ allowed_domains: domains.filter((other) => other !== domain) })}
            >
              <XIcon size={14} />
            </ActionButton>
          </li>
        ))}
      </ul>
      <div className="kivo-install__add">
        <Input
          aria-label="Add a website"
          placeholder="blog.example.com"
          status={problem ? 'error' : ''}
          disabled={readOnly}
          value={typed}
          onChange={({ target }) => {
            // An edit drops the message, which was about the earlier text. The new text is checked
            // only on Enter or Add.
            setTyped(target.value)
            setProblem(null)
          }}
          onPressEnter={add}
        />
        <ActionButton disabled={readOnly} onClick={add}>
          <PlusIcon size={14} />
          Add
        </ActionButton>
      </div>
      <ErrorLine>{problem}</ErrorLine>
      <FieldError keys={['allowed_domains']} />
    </Labelled>
  )
}
