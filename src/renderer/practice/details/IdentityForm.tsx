/*
 * Edits the legal name, business type, EIN and address that are checked before the lines can text.
 * Typed values are held apart from the stored record and laid over it for display, and the
 * difference between the two is what a save sends. After a save, the sent edits are taken off and
 * the parent gets the changes to merge into its own copy. One EIN that isn't whole holds back the
 * whole form.
 */
import { Button, Input, Select } from 'antd'
import { useState, type FormEvent } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { BUSINESS_SAVE_WORDS } from '#renderer/practice/useBusinessDetails.ts'
import {
  changedBusinessInfo,
  einOnFile,
  ENTITY_TYPE_OPTIONS,
  isSupportedEntityType,
  isWholeEin,
  maskEin,
  type BusinessDetails,
} from '#shared/practice/businessDetails.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { registrationNext } from './identityWords.ts'

interface IdentityFormProps {
  details: BusinessDetails
  /**
   * Gets just the changed fields, so the parent has to merge them into the record it holds.
   */
  onSaved: (changes: Partial<BusinessDetails>) => void
}

/**
 * The fields that are typed as text. `entity_type` is left out because it is picked from a list
 * and has no use for `field` below.
 */
const FIELDS = ['legal_name', 'ein', 'street', 'city', 'state', 'postal_code'] as const
type TextField = (typeof FIELDS)[number]

/** What the carriers check before the practice's lines can text. */
export function IdentityForm({ details, onSaved }: IdentityFormProps) {
  // Only what was typed: a copy of the record that arrives later fills the other fields.
  const [edited, setEdited] = useState<Partial<Record<TextField | 'entity_type', string>>>({})
  // A stored type that isn't on the list counts as none. The select then shows its placeholder,
  // and the row asks for a type from the list.
  const storedType = isSupportedEntityType(details.entity_type) ? details.entity_type : undefined
  const type = edited.entity_type ?? storedType
  // Compared with the record, so Save depends on a real difference and not on whether a field was
  // touched.
  const changes = changedBusinessInfo(details, edited)
  const isChanged = Object.keys(changes).length > 0
  // `??` and not `||`, so an EIN that was cleared stays an empty string and doesn't jump back to
  // the stored one.
  const ein = edited.ein ?? details.ein ?? ''
  // An empty EIN is no error, as the placeholder shows the masked one on file. A partial one such
  // as `12-345` is.
  const badEin = ein.trim() !== '' && !isWholeEin(ein)
  // The request sends `changes`. The argument is there so that `onDone` gets the edits as they
  // stood when the save began.
  const save = useAction((_edited: typeof edited) => window.kivo.lines.saveBusinessInfo(changes), {
    ...BUSINESS_SAVE_WORDS,
    check: ['practice', 'business'],
    inline: true,
    onDone: (_nothing, sent) => {
      // Works on the edits of this moment, so what was typed while the save ran isn't thrown away
      // with what was sent.
      setEdited((now) => editedSince(now, sent))
      onSaved(changes)
    },
  })

  // What comes next in the registration is told only while nothing is waiting to be saved.
  const next = isChanged ? '' : registrationNext(details)
  const change = (field: keyof typeof edited, value: string) => setEdited((now) => ({ ...now, [field]: value }))
  // Props to spread into an input: the edit first, then the stored value, then an empty string,
  // which keeps the input controlled.
  const field = (name: TextField, label: string, clean = (text: string) => text) => ({
    'aria-label': label,
    value: edited[name] ?? details[name] ?? '',
    // Cleaned on each change, so the edits hold no raw text. With `stateCode`, `co1` is kept as
    // `CO`.
    onChange: ({ target }: { target: { value: string } }) => change(name, clean(target.value)),
  })
  // Serves the EIN and the ZIP code, as both fit ten characters with their dash: `12-3456789` and
  // `12345-6789`. Other characters are dropped before the cut, so `12 3456789` becomes `123456789`
  // and loses no digit.
  const digits = (text: string) => text.replace(/[^\d-]/g, '').slice(0, 10)

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (isChanged && !badEin) save.run(edited)
  }

  return (
    <form onSubmit={submit}>
      <SettingsSection>
        <SettingsRow
          label="Legal name"
          control={
            <Input
              className="kivo-practice-details__select"
              maxLength={100}
              placeholder="As on your IRS letter"
              {...field('legal_name', 'Legal name')}
            />
          }
        />
        <SettingsRow
          label="Business type"
          description={details.entity_type && !type && 'Pick a type from the list.'}
          control={
            <Select
              className="kivo-practice-details__select"
              aria-label="Business type"
              placeholder="Choose"
              options={[...ENTITY_TYPE_OPTIONS]}
              value={type ?? null}
              onChange={(value: string) => change('entity_type', value)}
            />
          }
        />
        <SettingsRow
          label="Tax ID (EIN)"
          description={badEin && <ErrorLine>9 digits, like 12-3456789.</ErrorLine>}
          control={
            <Input
              className="kivo-practice-details__select"
              inputMode="numeric"
              status={badEin ? 'error' : ''}
              aria-invalid={badEin}
              placeholder={maskEin(einOnFile(details)) || '12-3456789'}
              {...field('ein', 'Tax ID (EIN)', digits)}
            />
          }
        />
        <CardBody>
          <div className="kivo-practice-details__address" role="group" aria-label="Address">
            <strong>Address</strong>
            <Input placeholder="Street" {...field('street', 'Street')} />
            <Input placeholder="City" {...field('city', 'City')} />
            <Input placeholder="ST" {...field('state', 'State', stateCode)} />
            <Input placeholder="ZIP" inputMode="numeric" {...field('postal_code', 'ZIP code', digits)} />
          </div>
          <Hint>Carriers check these before your lines can text. They can’t be changed here once registered.</Hint>
          {next && <p role="status">{next}</p>}
          <ErrorLine>{save.error}</ErrorLine>
          <div className="kivo-practice-details__foot">
            <Button type="primary" htmlType="submit" disabled={!isChanged || badEin || save.busy}>
              {save.busy ? 'Saving…' : 'Save'}
            </Button>
          </div>
        </CardBody>
      </SettingsSection>
    </form>
  )
}

/** Two capitals, as they are typed. */
export const stateCode = (text: string): string =>
  text
    .toUpperCase()
    .replace(/[^A-Z]/g, '')
    .slice(0, 2)
