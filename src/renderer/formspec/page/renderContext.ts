import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import type { BookingCallbacks } from '#renderer/formspec/booking/bookingValue.ts'

/** "default" is the classic look, for a practice's own web site. */
export type FormLook = 'default' | 'client-v2'

/** What every control of one drawn form shares. */
export interface RenderContext extends BookingCallbacks {
  /** The live answers. While it is being drawn, a control may write here without reporting. */
  values: FormValues
  /** `undefined` removes the answer. */
  updateValue: (key: string, value: unknown) => void
  /** What has to end before the answers are final: a time that is being held. */
  underWay: Set<Promise<unknown>>
  /** By element id: called whenever a rule hides the question or shows it again. */
  onShown: Map<string, (shown: boolean) => void>
  look: FormLook
  practiceName: string | undefined
}
