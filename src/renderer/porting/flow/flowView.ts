// What the screens derive from the flow's state.
import { fixRows, type FixRow } from '#renderer/porting/guides/fixRows.ts'
import { accountHints, guideFor } from '#renderer/porting/guides/guideFor.ts'
import type { AccountHints, PortingGuide } from '#renderer/porting/guides/guideParts.ts'
import { carrierLabel, friendlyCarrier } from '#renderer/porting/portStages.ts'
import { formatPhone } from '#shared/clients/phone.ts'

import { savedSource } from './flowSteps.ts'
import type { Flow } from './portFlow.ts'

export const phoneOf = ({ port }: Pick<Flow, 'port'>): string => formatPhone(port?.phone_number)

/** The company inside sentences. */
export const carrierWord = ({ port, check }: Pick<Flow, 'port' | 'check'>): string =>
  port ? carrierLabel(port) : friendlyCarrier(check?.carrier_name) || 'your carrier'

/** The guide follows the picker on its own step, and afterwards the saved choice. */
export function guideOf(flow: Flow): PortingGuide | null {
  const { port, step, picked } = flow
  if (!port || flow.look !== 'guided') return null
  const chosen = step === 'where' || !port.source ? picked : savedSource(port)
  return chosen.source
    ? guideFor(chosen.source, chosen.variant, {
        phone: phoneOf(flow),
        fax: flow.kind === 'fax',
        wireless: port.wireless,
      })
    : null
}

export function hintsOf(flow: Flow): AccountHints | null {
  const guide = guideOf(flow)
  return guide && flow.port && accountHints(guide, flow.port, phoneOf(flow))
}

/** The corrections that nobody has made. The carrier would refuse the number for them again. */
export const unchangedRows = (flow: Pick<Flow, 'port' | 'check' | 'forms'>): FixRow[] =>
  fixRowsOf(flow).filter(
    ({ changed, help: { inline, goTo } }) => !changed && (inline ? !flow.forms.fixes[inline.field]?.trim() : goTo),
  )

/** What the carrier wants corrected. */
export const fixRowsOf = (flow: Pick<Flow, 'port' | 'check'>): FixRow[] =>
  flow.port ? fixRows(flow.port, carrierWord(flow)) : []
