/*
 * A button that opens into a form for a new sender address. The fields live in local state, and
 * `add` builds one change from them for `onAdd`, whose answer decides whether the form closes. The
 * parent does the saving and reports through `busy` while the submit button must stay disabled.
 */
import { Button, Input, Select } from 'antd'
import { useState } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import type { SenderChange } from '#shared/email/emailSenders.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { Field } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { displayNameProblem } from './addressCopy.ts'
import { labelOf, staffOf } from './addressRules.ts'

/**
 * One to 64 characters, beginning and ending with a letter or digit; dots, underscores and hyphens
 * may stand only between. `front.desk` and `a` pass, `.desk` and `desk-` don't. Capitals would
 * fail too, but the input lowers them while typing.
 */
const LOCAL_PART = /^(?=.{1,64}$)[a-z0-9](?:[a-z0-9._-]*[a-z0-9])?$/
/**
 * The owner choice that is no user id. `add` turns it into `kind: 'practice'`, without an
 * `owner_sub`.
 */
const PRACTICE = ''

interface AddAddressProps {
  domains: readonly { id: string; domain: string }[]
  members: readonly TeamMember[]
  busy: boolean
  /** Resolves whether the address was added. */
  onAdd: (change: SenderChange) => Promise<boolean>
}

export function AddAddress({ domains, members, busy, onAdd }: AddAddressProps) {
  const [open, setOpen] = useState(false)
  const [localPart, setLocalPart] = useState('')
  // The initial value is taken on the first render only. Without domains it is undefined, which
  // keeps the submit button disabled.
  const [domainId, setDomainId] = useState(domains[0]?.id)
  const [name, setName] = useState('')
  const [owner, setOwner] = useState(PRACTICE)

  // This return must stay below the hooks, which have to run in the same order on every render.
  // The component stays mounted while closed, so what was typed before Cancel is there again on
  // reopening.
  if (!open)
    return (
      <div>
        <Button icon={<PlusIcon size={16} />} onClick={() => setOpen(true)}>
          Add an address
        </Button>
      </div>
    )

  // An untouched name shows no error; `ready` still blocks it.
  const problem = name ? displayNameProblem(name) : null
  const ready = LOCAL_PART.test(localPart) && name.trim() !== '' && !problem
  async function add() {
    // Also narrows `domainId` to a string for the change below.
    if (!domainId) return
    const what = { local_part: localPart, domain_id: domainId, display_name: name.trim() }
    const whose = owner ? ({ kind: 'personal', owner_sub: owner } as const) : ({ kind: 'practice' } as const)
    // When the address wasn't added, the form stays open with its input, so the user can correct
    // it and try again.
    if (!(await onAdd({ op: 'add', ...what, ...whose }))) return
    // The chosen domain isn't reset, so the next address starts with the same one.
    setOpen(false)
    setLocalPart('')
    setName('')
    setOwner(PRACTICE)
  }

  // The option's value is the `user_id` that `add` sends as `owner_sub`.
  const owners = staffOf(members).map((member) => ({ value: member.user_id, label: labelOf(member) }))
  return (
    <SettingsSection title="Add an address">
      <CardBody>
        <div className="kivo-addresses__form">
          <Field label="Address">
            {(input) => (
              <div className="kivo-addresses__new">
                <Input
                  {...input}
                  value={localPart}
                  placeholder="billing"
                  autoFocus
                  onChange={(event) => setLocalPart(event.target.value.toLowerCase())}
                />
                <span>@</span>
                <Select
                  aria-label="Domain"
                  options={domains.map(({ id: value, domain: label }) => ({ value, label }))}
                  value={domainId ?? null}
                  onChange={setDomainId}
                />
              </div>
            )}
          </Field>
          <Field label="Name clients see" error={problem}>
            {(input) => (
              <Input {...input} value={name} maxLength={200} onChange={(event) => setName(event.target.value)} />
            )}
          </Field>
          <Field label="Belongs to">
            {(input) => (
              <Select
                {...input}
                options={[{ value: PRACTICE, label: 'The whole practice' }, ...owners]}
                value={owner}
                onChange={setOwner}
              />
            )}
          </Field>
          {owner && <Hint>Only that person may read its replies until they add someone.</Hint>}
          <div className="kivo-addresses__buttons">
            <Button type="primary" disabled={busy || !ready || !domainId} onClick={() => void add()}>
              Add address
            </Button>
            <Button onClick={() => setOpen(false)}>Cancel</Button>
          </div>
        </div>
      </CardBody>
    </SettingsSection>
  )
}
