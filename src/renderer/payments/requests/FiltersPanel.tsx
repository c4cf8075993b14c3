/*
 * Draws the filter controls for the list of payment requests. It keeps no filter state of its own:
 * the current filters come in as a prop, and each edit hands a complete new set back to the
 * parent. Edits from the controls go through one step that merges and cleans them, while the link
 * that clears everything reports an empty object directly. The choices of sender and service are
 * loaded here, and until they arrive those two lists offer just their empty choice.
 */
import { Checkbox, Input, Select } from 'antd'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readPayments } from '#renderer/payments/paymentCalls.ts'
import { PAYMENTS_METHODS, type PaymentsFilters } from '#shared/practice/payments.ts'
import { oneOf } from '#shared/values/read.ts'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { cleanFilters, filterCount } from './requestLists.ts'
import { REQUESTS_COPY } from './requestsCopy.ts'

/**
 * The handler looks the chosen value up in PAYMENTS_METHODS with oneOf, and one that isn't found
 * there becomes undefined. A new option therefore also needs its value in that list, or choosing
 * it sets no method.
 */
const METHOD_OPTIONS = [
  { value: '', label: 'Any' },
  { value: 'card', label: 'Card' },
  { value: 'apple_pay', label: 'Apple Pay' },
  { value: 'google_pay', label: 'Google Pay' },
  { value: 'cash', label: 'Cash' },
  { value: 'check', label: 'Check' },
  { value: 'other', label: 'Other' },
]

/**
 * RequestsView puts this id in the aria-controls of the button that opens the panel, so both have
 * to use the same constant.
 */
export const FILTERS_ID = 'payreq-filters'

export interface FiltersPanelProps {
  value: PaymentsFilters
  onChange: (filters: PaymentsFilters) => void
}

export function FiltersPanel({ value, onChange }: FiltersPanelProps) {
  const members = usePracticeUsers().data ?? []
  const services = useLoad({
    key: ['payments', 'services'],
    load: async () => (await readPayments(() => window.kivo.payments.services())).services,
  })
  // Lays the changed field over the current filters, so { tipsOnly: true } keeps a sender chosen
  // before. An emptied control passes an empty string, which is why the merged set goes through
  // cleanFilters before the parent gets it.
  const change = (next: Parameters<typeof cleanFilters>[0]) => onChange(cleanFilters({ ...value, ...next }))
  // With || an empty name falls back to the email just as a missing one does, so no choice is left
  // without words.
  const senders = members.map((member) => ({ value: member.user_id, label: member.name || member.email }))
  const offered = (services.data ?? []).map(({ id, label }) => ({ value: id, label }))

  return (
    <div id={FILTERS_ID} className="kivo-payreq__filters" role="group" aria-label="Filters">
      <Field label="From">
        {({ id }) => (
          <Input
            id={id}
            type="date"
            value={value.from ?? ''}
            onChange={({ target }) => change({ from: target.value })}
          />
        )}
      </Field>
      <Field label="To">
        {({ id }) => (
          <Input id={id} type="date" value={value.to ?? ''} onChange={({ target }) => change({ to: target.value })} />
        )}
      </Field>
      <Field label="Sent by">
        {({ id }) => (
          <Select
            id={id}
            value={value.sender ?? ''}
            options={[{ value: '', label: 'Anyone' }, ...senders]}
            onChange={(sender) => change({ sender })}
          />
        )}
      </Field>
      <Field label="Service">
        {({ id }) => (
          <Select
            id={id}
            value={value.serviceId ?? ''}
            options={[{ value: '', label: 'Any' }, ...offered]}
            onChange={(serviceId) => change({ serviceId })}
          />
        )}
      </Field>
      <Field label="Method">
        {({ id }) => (
          <Select
            id={id}
            value={value.method ?? ''}
            options={METHOD_OPTIONS}
            onChange={(method) => change({ method: oneOf(PAYMENTS_METHODS, method) ?? undefined })}
          />
        )}
      </Field>
      <Checkbox
        className="kivo-payreq__tips"
        checked={value.tipsOnly === true}
        onChange={({ target }) => change({ tipsOnly: target.checked })}
      >
        Tips only
      </Checkbox>
      {filterCount(value) > 0 && (
        <LinkButton className="kivo-payreq__clear" onClick={() => onChange({})}>
          {REQUESTS_COPY.clearFilters}
        </LinkButton>
      )}
    </div>
  )
}
