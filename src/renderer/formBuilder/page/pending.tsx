// Stands in for the panels until they land.
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import type { SubscribeElement } from '#shared/formspec/subscribe.ts'
import type { MailingList } from '#shared/mailingLists.ts'

import type { FormSettingsProps, QuestionEditorProps, SignupListCalloutProps } from './panelProps.ts'

export const subscribeProblem = (
  _spec: FormSpec,
  _element: SubscribeElement,
  _listIds: readonly string[] | null,
): string | null => null
export const propertyProblem = (_element: FormElement): string | null => null
export const syncSubscribeNames = (spec: FormSpec, _lists: readonly MailingList[], _practiceName: string): FormSpec =>
  spec
export const QuestionEditor = ({ el }: QuestionEditorProps) => <p>{el.id}</p>
export const FormSettings = ({ sections }: FormSettingsProps) => <p>{sections?.join()}</p>
export const SignupListCallout = (_props: SignupListCalloutProps) => null
