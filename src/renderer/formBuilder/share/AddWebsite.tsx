/*
 * Shows a small form that takes one website, reduces what was typed to a domain and saves it. Text
 * that gives no domain never reaches the bridge and shows a hint instead. After a successful save
 * the parent's `onAdded` runs as part of the same action, so the button stays busy until the
 * parent is done too.
 */
import { Button, Input } from 'antd'
import { useId, useState, type FormEvent } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { domainFromInput } from '#renderer/formspec/edit/formSharing.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'

const SAMPLE = 'example.com'

/** Adds one of the practice's own websites. */
export function AddWebsite({ onAdded }: { onAdded: (domain: string) => Promise<void> }) {
  const errorId = useId()
  const [typed, setTyped] = useState('')
  const [isUnreadable, setUnreadable] = useState(false)
  const add = useAction(
    async (domain: string) => {
      await window.kivo.forms.addDomain(domain)
      // Must follow the save, because WebsitePanel reloads its list here and expects to find the
      // new domain in it.
      await onAdded(domain)
    },
    { check: ['formBuilder', 'websites'], inline: true, failure: 'The website couldn’t be added. Try again.' },
  )
  // The typing hint goes before a failed save, which may still be left over from an earlier try.
  const error = isUnreadable ? `Enter a website like ${SAMPLE}` : add.error

  function submit(event: FormEvent) {
    event.preventDefault()
    const domain = domainFromInput(typed)
    // Set on every submit, so a readable domain clears the hint. Typing alone doesn't.
    setUnreadable(!domain)
    if (domain) add.run(domain)
  }

  return (
    <form noValidate onSubmit={submit}>
      <div className="kivo-flow-row">
        <Input
          autoFocus
          aria-label="Website"
          aria-describedby={error ? errorId : undefined}
          status={error ? 'error' : ''}
          placeholder={SAMPLE}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <Button htmlType="submit" loading={add.busy}>
          Add
        </Button>
      </div>
      <ErrorLine id={errorId}>{error}</ErrorLine>
    </form>
  )
}
