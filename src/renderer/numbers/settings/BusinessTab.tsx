/*
 * Collects the business details that texting needs, and below them sets the practice's time zone.
 * The form and the time zone load from different sources, so each shows its own state. The form
 * keeps only what was typed, works out on every render how that differs from the stored record,
 * and sends just the difference. Once the practice is registered with the carriers, the display
 * name is the only field left open.
 */
import './businessTab.css'
import { Button, Input, Select } from 'antd'
import { useState, type FormEvent, type ReactNode } from 'react'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { Loaded, StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { TimeZoneRow } from '#renderer/practice/details/TimeZoneRow.tsx'
import { useOpenHours } from '#renderer/practice/details/useOpenHours.ts'
import { BUSINESS_SAVE_WORDS, useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import {
  changedBusinessInfo,
  einOnFile,
  ENTITY_TYPE_HINT,
  ENTITY_TYPE_OPTIONS,
  entityTypeLabel,
  isSupportedEntityType,
  isWholeEin,
  maskEin,
  type BusinessDetails,
} from '#shared/practice/businessDetails.ts'
import { Banner } from '#ui/Banner.tsx'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { BuildingIcon, GlobeIcon } from '#ui/icons/icons.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { useToast } from '#ui/useToast.ts'

/**
 * The fields that are typed. `entity_type` is missing because it is picked from a list and isn't
 * cleaned.
 */
type TextName = 'legal_name' | 'display_name' | 'ein' | 'website' | 'street' | 'city' | 'state' | 'postal_code'

/**
 * Cuts instead of refusing: a pasted name of 120 characters keeps its first 100.
 */
const upTo = (length: number) => (text: string) => text.slice(0, length)
/**
 * Hyphens stay, and ten characters hold both '12-3456789' and a zip such as '12345-6789'. Other
 * characters go before the cut, so that they take up no room: 'EIN 12-3456789' still gives the
 * whole number.
 */
const digits = (text: string) => text.replace(/[^\d-]/g, '').slice(0, 10)

/** What the carriers need to know of the practice before its lines can text, and the name that clients see. */
export function BusinessTab() {
  const details = useBusinessDetails()
  return (
    <section className="kivo-business-tab" aria-label="Business Verification">
      <h2>
        <BuildingIcon size={18} /> Business Verification
      </h2>
      <Banner tone="info">
        Required for SMS delivery. Fill in your business details here first, then submit for carrier approval on each
        line via Lines → Line Settings.
      </Banner>
      <Loaded from={details} what="business details">
        {(stored) => (
          <BusinessForm stored={stored} onSaved={(changes) => details.set((now) => ({ ...now, ...changes }))} />
        )}
      </Loaded>
      <PracticeClock />
    </section>
  )
}

/** Group texts reach those who are booked on the practice's days. */
function PracticeClock() {
  // The time zone is undefined until the snapshot has been read, and the hook for the hours is
  // called with that.
  const snapshot = useSettingsSnapshot()
  const hours = useOpenHours(snapshot.data?.practice.timezone)
  return (
    <>
      <StaleNote from={snapshot} what="time zone" />
      <SettingsSection>
        <TimeZoneRow snapshot={snapshot} hours={hours} />
      </SettingsSection>
    </>
  )
}

interface BusinessFormProps {
  stored: BusinessDetails
  /**
   * Gets the changed fields alone, which the tab merges into the record it holds.
   */
  onSaved: (changes: Partial<BusinessDetails>) => void
}

function BusinessForm({ stored, onSaved }: BusinessFormProps) {
  const toast = useToast()
  // Only what was typed: a later copy of the record fills the other fields.
  const [edited, setEdited] = useState<Partial<Record<TextName | 'entity_type', string>>>({})
  // A missing or null flag counts as not registered and leaves the fields open.
  const registered = stored.brand_registered === true
  // A stored type that is no longer offered becomes undefined, so the select stands empty and the
  // field shows a hint until a type is picked.
  const storedType = isSupportedEntityType(stored.entity_type) ? stored.entity_type : undefined
  const type = edited.entity_type ?? storedType
  // Undefined means untouched, which must differ from emptied. ' Willow ' is sent as 'Willow', and
  // a name of spaces as null, which clears it.
  const name = edited.display_name?.trim()
  // Recomputed on every render, so the check of the EIN and the test for an empty save look at the
  // same changes. The `display_name` spread adds nothing while that field is untouched; otherwise
  // its trimmed form replaces the typed one.
  const changes = changedBusinessInfo(
    stored,
    { ...edited, ...(name !== undefined && { display_name: name || null }) },
    { brandRegistered: registered },
  )
  // The argument isn't used for the request, which carries the cleaned `changes`. It is there so
  // that `onDone` gets back what had been typed when the save began.
  const save = useAction((_sent: typeof edited) => window.kivo.lines.saveBusinessInfo(changes), {
    ...BUSINESS_SAVE_WORDS,
    check: ['practice', 'business'],
    failure: 'Failed to save business info. Please try again.',
    onDone(_nothing, sent) {
      // Edits that were sent are dropped, so their fields show the stored record again. What was
      // typed during the save stays.
      setEdited((now) => editedSince(now, sent))
      onSaved(changes)
      tellPages('kivo-session-refresh', null)
      toast.success('Business info saved')
    },
  })

  // Either a text or false, which the field takes as no error. An untouched or emptied EIN isn't
  // judged, while a changed one such as '12-345' is.
  const badEin = !!changes.ein && !isWholeEin(changes.ein) && 'EIN must be exactly 9 digits'

  // Also runs when Enter is pressed in a field. Without `preventDefault` the browser would submit
  // the form itself and load the page anew. The EIN is checked before the test for changes, and
  // both end with a toast and without a request.
  function submit(event: FormEvent) {
    event.preventDefault()
    // Half a number would replace the one on file.
    if (badEin) return toast.error(badEin)
    if (Object.keys(changes).length === 0) return toast.info('No changes to save')
    save.run(edited)
  }

  // Gives the props of one input. `??` lets an emptied field stay empty, because '' counts as
  // typed and only a missing value falls through to the stored one. Callers spread this after
  // `control`, so its `value`, `disabled` and `onChange` win.
  const text = (field: TextName, clean: (typed: string) => string, placeholder: string, prefix?: ReactNode) => ({
    placeholder,
    prefix,
    disabled: registered && field !== 'display_name',
    value: edited[field] ?? stored[field] ?? '',
    // Cleaning happens as the text comes in, so pasted text is held to the same limits, and what
    // is shown is what is kept.
    onChange: ({ target }: { target: { value: string } }) => setEdited({ ...edited, [field]: clean(target.value) }),
  })
  // Suggests a display name as a placeholder and follows the legal name while it is typed. It is
  // never saved by itself.
  const legalName = edited.legal_name ?? stored.legal_name

  // City, state and zip share one row without a `Field`, so each needs its own `aria-label`. A
  // state typed as 'ca' becomes 'CA'. The placeholder of the EIN shows the number on file in
  // masked form, and a sample when there is none.
  return (
    <form onSubmit={submit}>
      {registered && (
        <p className="kivo-text-quiet kivo-business-tab__note">
          Registered with the carriers for texting. Email {kivoConfig.supportEmail} to change these.
        </p>
      )}
      <Fields>
        <FieldPair>
          <Field label="Legal name" required>
            {(control) => <Input {...control} {...text('legal_name', upTo(100), 'Willow Counseling LLC')} />}
          </Field>
          <Field label="Display name" hint="Public-facing name for your practice">
            {(control) => (
              <Input {...control} {...text('display_name', upTo(100), legalName || 'How clients see you')} />
            )}
          </Field>
        </FieldPair>
        <FieldPair>
          <Field label="Entity type" required error={!registered && !!stored.entity_type && !type && ENTITY_TYPE_HINT}>
            {({ id, status }) =>
              registered ? (
                <Input id={id} disabled value={entityTypeLabel(stored.entity_type)} />
              ) : (
                <Select
                  id={id}
                  status={status}
                  placeholder="Select..."
                  options={[...ENTITY_TYPE_OPTIONS]}
                  value={type ?? null}
                  onChange={(entity_type: string) => setEdited({ ...edited, entity_type })}
                />
              )
            }
          </Field>
          <Field label="EIN (Tax ID)" required error={badEin}>
            {(control) => <Input {...control} {...text('ein', digits, maskEin(einOnFile(stored)) || '12-3456789')} />}
          </Field>
        </FieldPair>
        <Field label="Website">
          {(control) => (
            <Input
              {...control}
              {...text('website', upTo(200), 'https://willowcounseling.example', <GlobeIcon size={14} />)}
            />
          )}
        </Field>
        <Field label="Business address" required hint="Required for SMS carrier verification">
          {(control) => <Input {...control} {...text('street', String, 'Street address')} />}
        </Field>
        <div className="kivo-business-tab__place">
          <Input aria-label="City" {...text('city', String, 'City')} />
          <Input aria-label="State" {...text('state', (typed) => typed.toUpperCase().slice(0, 2), 'ST')} />
          <Input aria-label="Zip" {...text('postal_code', digits, 'Zip')} />
        </div>
      </Fields>
      <Button className="kivo-business-tab__save" type="primary" htmlType="submit" loading={save.busy}>
        Save
      </Button>
    </form>
  )
}
