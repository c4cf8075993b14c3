/*
 * Shows the business details that go to the carriers, as a form or, once they are registered, as
 * plain text. It keeps no state: an edit hands the parent a complete new value, which comes back
 * through the props. The parent also decides when errors appear and whether a website is needed.
 */
import { Input, Select } from 'antd'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import {
  businessDetailsErrors,
  einLast4OnFile,
  ENTITY_TYPE_OPTIONS,
  formatAddressLine,
  isSupportedEntityType,
  maskEin,
  type BusinessDetailsForm,
} from '#shared/practice/businessDetails.ts'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'

export interface BusinessDetailsReviewProps {
  value: BusinessDetailsForm
  onChange: (value: BusinessDetailsForm) => void
  /** The carriers have registered the business, so nothing can be changed. */
  registered: boolean
  /**
   * Lets the parent hold back the errors, for example until someone tries to continue.
   */
  showErrors: boolean
  /**
   * Changes both the check and the label, which otherwise reads "Website (optional)".
   */
  requireWebsite: boolean
}

/** What both registrations for texting tell the carriers about the business. */
export function BusinessDetailsReview(props: BusinessDetailsReviewProps) {
  const { registered } = props
  return (
    <section aria-label="Business details">
      <h3>Business details we register with the carriers</h3>
      <p>
        {registered
          ? `Already registered. To change them, email ${kivoConfig.supportEmail}.`
          : 'For state-registered businesses (LLC, corporation, partnership or non-profit). Must match your IRS records (the EIN letter) exactly, or the carriers reject the registration.'}
      </p>
      {registered ? <Summary value={props.value} /> : <DetailsForm {...props} />}
    </section>
  )
}

function Summary({ value }: { value: BusinessDetailsForm }) {
  const { legal_name, entity_type, ein, website } = value
  // A stored type that is not among the options is shown as it is, so it doesn't vanish from the
  // summary.
  const type = ENTITY_TYPE_OPTIONS.find((option) => option.value === entity_type)?.label ?? entity_type
  // A full EIN in the form comes first. When it is blank, the masked form of the last four digits
  // on file stands in.
  const taxId = ein.trim() || maskEin(einLast4OnFile(value))
  // Parts that are blank drop out, so there are no stray brackets or empty paragraphs. A name
  // without a type gives just the name, and a missing EIN leaves out its line.
  const lines = [
    [legal_name.trim(), type && `(${type})`].filter(Boolean).join(' '),
    taxId && `EIN ${taxId}`,
    formatAddressLine(value),
    website.trim(),
  ]
  return lines.filter(Boolean).map((line) => <p key={line}>{line}</p>)
}

function DetailsForm({ value, onChange, showErrors, requireWebsite }: BusinessDetailsReviewProps) {
  // Checked again on each render while errors are shown, so a message disappears as soon as its
  // field is right.
  const errors = showErrors ? businessDetailsErrors(value, { requireWebsite }) : {}
  const last4 = einLast4OnFile(value)
  // Copies the other fields along, because the parent gets the whole form and not just the change.
  const change = (name: keyof BusinessDetailsForm, text: string) => onChange({ ...value, [name]: text })

  // Builds a plain text field from its name, which ties together the value, the error and the
  // change. `ein_last4` is excluded because it isn't typed: it only shows up in the placeholder of
  // the EIN field.
  const text = (name: Exclude<keyof BusinessDetailsForm, 'ein_last4'>, label: string, placeholder = '') => (
    <Field label={label} error={errors[name]}>
      {(control) => (
        <Input
          {...control}
          placeholder={placeholder}
          value={value[name]}
          onChange={({ target }) => change(name, target.value)}
        />
      )}
    </Field>
  )
  // A type outside the supported ones leaves the Select empty, yet `value` keeps it until another
  // is picked. The state is put in capitals while typing, so "ca" becomes "CA".
  return (
    <Fields>
      <FieldPair>
        {text('legal_name', 'Legal company name')}
        <Field label="Entity type" error={errors.entity_type}>
          {({ id, status }) => (
            <Select
              id={id}
              status={status}
              placeholder="Select…"
              options={[...ENTITY_TYPE_OPTIONS]}
              value={isSupportedEntityType(value.entity_type) ? value.entity_type : null}
              onChange={(type: string) => change('entity_type', type)}
            />
          )}
        </Field>
      </FieldPair>
      <FieldPair>
        {text('ein', 'EIN (Tax ID)', last4 ? `${maskEin(last4)} on file` : 'XX-XXXXXXX')}
        {text('website', requireWebsite ? 'Website' : 'Website (optional)', 'https://www.example.com')}
      </FieldPair>
      {text('street', 'Street address')}
      <FieldPair>
        {text('city', 'City')}
        <FieldPair>
          <Field label="State" error={errors.state}>
            {(control) => (
              <Input
                {...control}
                maxLength={2}
                value={value.state}
                onChange={({ target }) => change('state', target.value.toUpperCase())}
              />
            )}
          </Field>
          {text('postal_code', 'ZIP code')}
        </FieldPair>
      </FieldPair>
    </Fields>
  )
}
