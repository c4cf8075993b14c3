// The one place that knows every feature. A feature joins with a line in this list.
import type { ComponentType } from 'react'

import { accountFeature } from '#renderer/account/accountFeature.ts'
import { automationsFeature } from '#renderer/automations/automationsFeature.ts'
import { callsFeature } from '#renderer/calls/callsFeature.ts'
import { contactsFeature } from '#renderer/contacts/contactsFeature.ts'
import { emailFeature } from '#renderer/email/emailFeature.ts'
import { faxFeature } from '#renderer/fax/faxFeature.ts'
import { formBuilderFeature } from '#renderer/formBuilder/formBuilderFeature.ts'
import { formsFeature } from '#renderer/forms/formsFeature.ts'
import { formTemplatesFeature } from '#renderer/formTemplates/formTemplatesFeature.ts'
import { linesFeature } from '#renderer/lines/linesFeature.ts'
import { messagesFeature } from '#renderer/messages/messagesFeature.ts'
import { newslettersFeature } from '#renderer/newsletters/newslettersFeature.ts'
import { numbersFeature } from '#renderer/numbers/numbersFeature.ts'
import { onboardingFeature } from '#renderer/onboarding/onboardingFeature.ts'
import { paymentsFeature } from '#renderer/payments/paymentsFeature.ts'
import { practiceFeature } from '#renderer/practice/practiceFeature.ts'
import { receptionistFeature } from '#renderer/receptionist/receptionistFeature.ts'
import { scheduleFeature } from '#renderer/schedule/scheduleFeature.ts'
import { teamChatFeature } from '#renderer/teamChat/teamChatFeature.ts'
import { todayFeature } from '#renderer/today/todayFeature.ts'

import { helpFeature } from './help/helpFeature.ts'
import { noticesFeature } from './notices/noticesFeature.ts'
import { onFirstUse, type Preloadable } from './onFirstUse.tsx'
import { searchFeature } from './search/searchFeature.ts'
import type { Feature, PageName, PageProps, PartName, PartProps, SectionProps } from './shell/feature.ts'
import type { SectionName } from './shell/sectionName.ts'
import { updatesFeature } from './updates/updatesFeature.ts'

// One feature a line, so that parallel changes merge.
// prettier-ignore
export const features: readonly Feature[] = [
  accountFeature,
  automationsFeature,
  callsFeature,
  contactsFeature,
  emailFeature,
  formBuilderFeature,
  formsFeature,
  formTemplatesFeature,
  faxFeature,
  helpFeature,
  linesFeature,
  messagesFeature,
  newslettersFeature,
  noticesFeature,
  onboardingFeature,
  numbersFeature,
  paymentsFeature,
  practiceFeature,
  receptionistFeature,
  scheduleFeature,
  searchFeature,
  teamChatFeature,
  todayFeature,
  updatesFeature,
]

/** Of each module, the component that has the name under which the module was registered. */
const componentsOf = <All extends object>(kind: 'pages' | 'sections' | 'parts') =>
  Object.fromEntries(
    features
      .flatMap((feature) => Object.entries<() => Promise<object>>(feature[kind] ?? {}))
      .map(([name, load]) => [name, onFirstUse(load, (module) => Reflect.get(module, name) as ComponentType)]),
  ) as All

/**
 * The components are looked up by the name a feature registered, and that same name is read from
 * the loaded module, so renaming an export without its registration breaks the lookup. The cast
 * inside componentsOf isn't checked against the list: a name that no feature registers is
 * undefined at run time, although the type promises a component. If two features register one name
 * under the same kind, the later one in the list wins, because Object.fromEntries keeps the last
 * entry.
 */
export const pages = componentsOf<{ readonly [Name in PageName]: Preloadable<PageProps<Name>> }>('pages')
/**
 * Sections share one set of props, so the type needs no lookup by name. It promises a plain
 * component, so callers can't rely on what Preloadable adds to the other two maps.
 */
export const sections = componentsOf<{ readonly [Name in SectionName]: ComponentType<SectionProps> }>('sections')
/**
 * The props differ from part to part: indexing PartProps by the name ties each component to its
 * own.
 */
export const parts = componentsOf<{ readonly [Name in PartName]: Preloadable<PartProps[Name]> }>('parts')

/**
 * A feature without search data adds nothing, and the order is that of the list above. This is
 * built once, when the module loads, so the array stays the same object from render to render.
 */
export const searchSources = features.flatMap(({ searchData }) => searchData ?? [])
/**
 * Gathered by the same rule: a feature that declares no needs is skipped.
 */
export const needSources = features.flatMap(({ needs }) => needs ?? [])
