import { letterDone, type Flow } from '#renderer/porting/flow/portFlow.ts'
import { stepsNeedingFix, WIZARD_STEPS } from '#renderer/porting/portStages.ts'

type StepKey = (typeof WIZARD_STEPS)[number]['key']

export interface RailStep {
  key: StepKey
  title: string
  note: string
  mark: 'current' | 'fix' | 'done' | 'waiting'
  clickable: boolean
}

const ACCOUNT_FIELDS = [
  'carrier_name',
  'account_number',
  'pin',
  'btn',
  'other_numbers_stay',
  'new_billing_phone_number',
]
const ADDRESS_FIELDS = ['entity_name', 'auth_person_name', 'service_address']

function isDone(key: StepKey, flow: Flow): boolean {
  const lacks = (fields: string[]) => fields.some((field) => flow.port?.missing.includes(field))
  switch (key) {
    case 'number':
      return true
    case 'account':
      return !lacks(ACCOUNT_FIELDS)
    case 'address':
      return !lacks(ADDRESS_FIELDS)
    case 'loa':
      return letterDone(flow)
    case 'bill':
      return !lacks(['bill'])
    case 'review':
      return false
  }
}

/** The wizard's steps, as they stand beside the current one. */
export function wizardRail(flow: Flow): RailStep[] {
  const { port, step, view } = flow
  const toFix = stepsNeedingFix(port)
  return WIZARD_STEPS.map(({ key, title, description }) => {
    const needsFix = key !== 'review' && toFix.has(key)
    return {
      key,
      title,
      note: needsFix ? 'Needs a correction' : description,
      mark: key === step ? 'current' : needsFix ? 'fix' : port && isDone(key, flow) ? 'done' : 'waiting',
      clickable: port !== null && view !== 'sent' && key !== 'number',
    }
  })
}
