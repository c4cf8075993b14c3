/*
 * Shows the mailing address for newsletters, as a form to those who may edit it and as plain text
 * to others. The block loads the record and passes it down; the form lays its edits over it and
 * hands each newer record back up. Save and Remove share one runner, which lets one request go at
 * a time and drops answers from an earlier session. A save first reads the newest record and stops
 * if the address has changed since it was shown, so that the person can look at it before trying
 * again.
 */
import { Button, Input } from 'antd'
import { useState, type FormEvent } from 'react'

import { CardBody, CardLabel } from '#renderer/account/settings/SectionLayout.tsx'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { failureOf } from '#renderer/data/reading/failure.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { changeNewest } from '#renderer/data/saving/changeNewest.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import type { MailingAddress, MailingAddressInfo } from '#shared/practice/mailingAddress.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { stateCode } from './IdentityForm.tsx'
import {
  addressIn,
  formatMailingAddress,
  mailingAddressProblems,
  mailingAddressSaveError,
  sameAddress,
  trimmedAddress,
} from './mailingAddressRules.ts'
import { useScrollTo } from './useScrollTo.ts'

const MAILING_ADDRESS_HELP =
  'Shown in the footer of your newsletters. Use a street address, a P.O. box registered with USPS, or a registered private mailbox. If you leave this empty, newsletters use your business address.'

const CHANGED = 'The mailing address has been changed elsewhere. Check it and save again.'

interface MailingAddressBlockProps {
  /**
   * Whether to scroll to this block once its record has loaded.
   */
  focus: boolean
  onSaved: () => void
}

export function MailingAddressBlock({ focus, onSaved }: MailingAddressBlockProps) {
  const from = useLoad({
    key: ['practice', 'mailingAddress'],
    // A null answer hides the whole block, which is different from the undefined data of a load
    // that hasn't finished.
    load: () => window.kivo.lines.getMailingAddress(),
  })
  // Has to stay above the early return, as hooks must run in the same order on every render.
  const place = useScrollTo<HTMLDivElement>(focus, !from.loading)
  // The service has no mailing addresses.
  if (from.data === null) return null

  return (
    <div ref={place} className="kivo-practice-details__mailing" tabIndex={-1}>
      <CardLabel>Mailing address for emails (optional)</CardLabel>
      {from.failed && (
        <ErrorLine>
          The mailing address couldn’t be loaded. <LinkButton onClick={() => void from.reload()}>Try again</LinkButton>
        </ErrorLine>
      )}
      {from.data && !from.data.canEdit && (
        <>
          <SettingsSection>
            <SettingsRow label="Mailing address" value={formatMailingAddress(addressIn(from.data)) || 'None'} />
          </SettingsSection>
          <p>Only the practice owner or an admin can change these.</p>
        </>
      )}
      {from.data?.canEdit && (
        <MailingAddressForm info={from.data} onInfo={from.set} onUnknown={from.reload} onSaved={onSaved} />
      )}
    </div>
  )
}

interface MailingAddressFormProps {
  info: MailingAddressInfo
  /**
   * Gets the record from an answer, or a newer one found while saving. It becomes the next `info`.
   */
  onInfo: (info: MailingAddressInfo) => void
  /**
   * Called after a failure that leaves open whether the change was made, so the record is read
   * again.
   */
  onUnknown: () => unknown
  onSaved: () => void
}

function MailingAddressForm({ info, onInfo, onUnknown, onSaved }: MailingAddressFormProps) {
  const stored = addressIn(info)
  // Holds just the fields that were typed in, so a newer record still shows through in the others.
  const [edited, setEdited] = useState<Partial<MailingAddress>>({})
  // Set by the first submit and cleared by a success. Problems stay hidden until then, and
  // afterwards follow the typing.
  const [tried, setTried] = useState(false)
  // Names the request under way, so that both buttons are disabled while just the one pressed
  // changes its words.
  const [running, setRunning] = useState<'save' | 'remove' | null>(null)
  const [error, setError] = useState<string | null>(null)
  const form = { ...stored, ...edited }
  const isSame = sameAddress(form, stored)
  const problems = mailingAddressProblems(form)
  const shownProblems = tried ? Object.entries(problems) : []

  // Runs a save or a removal. `sent` is what the edits are compared with afterwards, and a null
  // answer means that nothing was written because the address differs from the one shown.
  async function run(
    what: 'save' | 'remove',
    sent: Partial<MailingAddress>,
    send: () => Promise<MailingAddressInfo | null>,
  ) {
    // The two buttons share this guard, so a removal can't start during a save, nor the other way
    // round.
    if (running) return
    // Taken before the request, so that an answer or failure arriving in another session doesn't
    // touch this form or the record.
    const isCurrent = sameSession()
    setRunning(what)
    setError(null)
    try {
      const answer = await send()
      if (!isCurrent()) return
      // The edits are kept here, so saving again after a look needs no new typing.
      if (!answer) return setError(CHANGED)
      onInfo(answer)
      // Fields typed in while the request ran keep their edits.
      setEdited((now) => editedSince(now, sent))
      setTried(false)
      onSaved()
    } catch (failure) {
      if (!isCurrent()) return
      setError(mailingAddressSaveError(failure))
      // After such a failure the address may already be stored, and the form would otherwise
      // compare with an old record.
      if (failureOf(failure).kind === 'unknown') onUnknown()
    } finally {
      // Runs after the early returns too, so the buttons can't stay disabled.
      setRunning(null)
    }
  }

  /** Half of an address may not be a colleague's, so after their change the person looks first. Resolves null then. */
  async function save(): Promise<MailingAddressInfo | null> {
    const { lines } = window.kivo
    // The address is worked out from the form along with the newest record, so the check below can
    // weigh that record before anything is sent.
    const change = await changeNewest(lines.getMailingAddress, (newest) => ({ newest, address: trimmedAddress(form) }))
    const { newest } = change
    // Compares addresses and not whole records, so a newer record with the same address doesn't
    // stop the save.
    if (!newest || sameAddress(addressIn(newest), stored))
      return lines.saveMailingAddress(mapNewest(change, ({ address }) => address))
    // Say the form showed the city Denver, the person edited the street, and a colleague has since
    // saved Boulder. Nothing is sent. The form now shows Boulder beside the edited street, and the
    // next save compares with Boulder and goes through.
    onInfo(newest)
    return null
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    // Comes before the check below, so a submit that is turned down shows why.
    setTried(true)
    if (isSame || Object.keys(problems).length > 0) return
    // Passes the edits alone as sent, while Remove passes the whole form, since it clears every
    // field.
    void run('save', edited, save)
  }

  const field = (name: keyof MailingAddress, label: string, clean = (text: string) => text) => ({
    'aria-label': label,
    'aria-invalid': tried && !!problems[name],
    status: tried && problems[name] ? ('error' as const) : ('' as const),
    value: form[name],
    onChange: ({ target }: { target: { value: string } }) => {
      setEdited((now) => ({ ...now, [name]: clean(target.value) }))
      // An error from the last attempt goes away as soon as anything is typed.
      setError(null)
    },
  })

  return (
    <form onSubmit={submit}>
      <SettingsSection>
        <CardBody>
          <div className="kivo-practice-details__address" role="group" aria-label="Address">
            <Input
              placeholder="Street, P.O. box or private mailbox"
              maxLength={100}
              {...field('line1', 'Address line 1')}
            />
            <Input placeholder="Suite or unit (optional)" maxLength={100} {...field('line2', 'Address line 2')} />
            <Input placeholder="City" maxLength={60} {...field('city', 'City')} />
            <Input placeholder="ST" {...field('state', 'State', stateCode)} />
            <Input
              placeholder="ZIP"
              inputMode="numeric"
              {...field('postal_code', 'ZIP code', (text) => text.replace(/[^\d-]/g, '').slice(0, 10))}
            />
          </div>
          {shownProblems.map(([name, problem]) => (
            <ErrorLine key={name}>{problem}</ErrorLine>
          ))}
          <Hint>{MAILING_ADDRESS_HELP}</Hint>
          <Hint>
            {info.footer ? `Newsletters show: ${info.footer.text}` : 'Newsletters can’t go out without an address.'}
          </Hint>
          <ErrorLine>{error}</ErrorLine>
          <div className="kivo-practice-details__foot">
            {info.address && (
              <LinkButton
                label="Remove the mailing address"
                disabled={running !== null}
                onClick={() => void run('remove', form, () => window.kivo.lines.removeMailingAddress())}
              >
                {running === 'remove' ? 'Removing…' : 'Remove'}
              </LinkButton>
            )}
            <Button type="primary" htmlType="submit" disabled={isSame || running !== null}>
              {running === 'save' ? 'Saving…' : 'Save'}
            </Button>
          </div>
        </CardBody>
      </SettingsSection>
    </form>
  )
}
