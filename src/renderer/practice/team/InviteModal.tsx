/*
 * Asks for an email address, a role and, if the practice has lines, which of them the new person
 * joins, then sends the invite. The role and the lines are read from state when it is sent, while
 * the address is checked first and passed along. On success only onSent is called, and closing the
 * dialog is left to the parent.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { isEmailAddress, type TeamRole } from '#shared/team/team.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { LineChecks } from './LineChecks.tsx'
import { INVITE_ROLES } from './teamWords.ts'

interface InviteModalProps {
  lines: readonly LineRecord[]
  onClose: () => void
  onSent: (email: string) => void
}

export function InviteModal({ lines, onClose, onSent }: InviteModalProps) {
  const [typed, setTyped] = useState('')
  const [role, setRole] = useState<TeamRole>('clinician')
  const [lineIds, setLineIds] = useState<string[]>([])
  // Leaving the field sets this to whether something was typed, so that passing through it empty
  // brings up no error.
  const [touched, setTouched] = useState(false)
  const email = typed.trim()
  const isValid = isEmailAddress(email)
  // The address comes in as an argument, so that onSent names the one that was sent even if the
  // field, which stays open to typing, has changed since.
  const send = useAction((to: string) => window.kivo.team.invite(to, role, lineIds), {
    check: ['practice'],
    inline: true,
    onDone: (_nothing, to) => onSent(to),
  })

  function submit() {
    // Set before the check, so that pressing the button with nothing typed shows the error too.
    setTouched(true)
    if (isValid) send.run(email)
  }

  return (
    <Dialog
      title="Invite someone"
      action={{ label: send.busy ? 'Sending…' : 'Send invite', disabled: send.busy, onClick: submit }}
      onClose={onClose}
    >
      <Fields>
        <Field
          label="Email"
          announce={!!send.error}
          error={send.error ?? (touched && !isValid && 'Enter an email address.')}
        >
          {(control) => (
            <Input
              {...control}
              type="email"
              autoFocus
              autoComplete="off"
              placeholder="sam@yourpractice.com"
              value={typed}
              onChange={({ target }) => {
                setTyped(target.value)
                // An error from sending stands before the local one in the field, so it has to go
                // once the address changes.
                send.clear()
              }}
              onBlur={() => setTouched(typed !== '')}
            />
          )}
        </Field>
        <div className="kivo-team__group">
          <strong>Role</strong>
          <RadioCardGroup
            aria-label="Role"
            value={role}
            onChange={setRole}
            options={INVITE_ROLES.map(({ value, label, hint }) => ({ value, label, description: hint }))}
          />
        </div>
        {lines.length > 0 && (
          <div className="kivo-team__group" role="group" aria-label="Add to lines">
            <strong>Add to lines</strong>
            <LineChecks lines={lines} value={lineIds} onChange={setLineIds} />
          </div>
        )}
        <p className="kivo-text-quiet">The link lasts 7 days.</p>
      </Fields>
    </Dialog>
  )
}
