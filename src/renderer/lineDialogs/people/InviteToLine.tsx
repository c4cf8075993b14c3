/*
 * Shows a one-row form that invites a new person to the practice and puts the current line's id in
 * the invite. The text in the field is trimmed into `email`, which decides whether the button and
 * the submit handler act, and which then goes through `invite.run` to `send`. A success clears the
 * field but keeps the chosen role, so that several people can be invited in a row.
 */
import { Button, Input, Select } from 'antd'
import { useState } from 'react'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import type { LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { lineOnlyRoleLabel } from '#shared/team/roles.ts'
import { isEmailAddress } from '#shared/team/team.ts'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

/**
 * The values go to the service unchanged as the role; only the labels are for reading. The initial
 * state of `role` has to be one of them.
 */
const ROLES = ['clinician', 'admin', 'scheduler'].map((value) => ({ value, label: lineOnlyRoleLabel(value) }))

interface InviteToLineProps extends Pick<LineModalProps, 'line' | 'onClose'> {
  /** Some of the practice aren't on the line yet. */
  othersLeft: boolean
}

/** Invites someone to the practice, who gets the line with it. */
export function InviteToLine({ line, othersLeft, onClose }: InviteToLineProps) {
  const toast = useToast()
  const [typed, setTyped] = useState('')
  const [role, setRole] = useState('clinician')
  // The check and the sending both use this trimmed copy, so what was checked is exactly what is
  // sent.
  const email = typed.trim()
  const name = line.display_name || 'this line'

  // The address comes in as an argument, while the role and the line are those of the current
  // render. Errors are thrown on, since `useAction` learns of a failure only that way.
  async function send(to: string) {
    try {
      await window.kivo.lines.inviteToPractice(to, role, [line.id])
    } catch (error) {
      // The error is told apart by its text alone, and the match is case-sensitive:
      // "INVITE_EXISTS" or "already" gives the clearer message, and other errors pass through
      // untouched.
      const pending = /INVITE_EXISTS|already/.test(String(error))
      throw pending ? new Error('An invite for that email is already pending.') : error
    }
  }
  const invite = useAction(send, {
    check: ['lineDialogs'],
    failure: 'Couldn’t send the invite',
    // `to` is the address that was sent, so the toast doesn't depend on what the field holds by
    // now.
    onDone(_nothing, to) {
      toast.success(`Invite sent to ${to}. They get ${name} when they accept.`)
      setTyped('')
    },
  })

  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        if (isEmailAddress(email)) invite.run(email)
      }}
    >
      <Labelled
        label={othersLeft ? 'Need to invite someone new?' : 'All team members are on this line. Invite someone new:'}
        action={
          <LinkButton
            onClick={() => {
              onClose()
              tellPages('kivo-navigate', '/settings?tab=team')
            }}
          >
            Manage team
          </LinkButton>
        }
      >
        <Row>
          <Input
            className="kivo-line-members__choice"
            type="email"
            aria-label="Email"
            autoComplete="off"
            placeholder="sam@yourpractice.com"
            disabled={invite.busy}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
          <Select
            aria-label="Role for the invited person"
            options={ROLES}
            disabled={invite.busy}
            value={role}
            onChange={(next: string) => setRole(next)}
          />
        </Row>
        <Button htmlType="submit" disabled={!isEmailAddress(email)} loading={invite.busy}>
          Invite to this line
        </Button>
        <Hint>
          {`They join the practice with that role and get ${name} when they accept. The email tells them to sign in on the desktop, then link their phone.`}
        </Hint>
      </Labelled>
    </form>
  )
}
