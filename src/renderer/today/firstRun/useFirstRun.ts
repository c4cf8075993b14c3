/*
 * Gathers what the first-run checklist needs and hands it to Today with the functions that settle
 * or hide it. One load asks ten sources at once and boils their answers down to facts. The hook
 * then adds what it knows without asking: the current lines, the person's role and three stored
 * lists of practice ids. Hiding the list, hearing the greeting and working alone are written to
 * those stored lists, not to the service. The items are built anew on each render, so a stored
 * answer shows without another load.
 */
import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import { emailFact } from '#renderer/email/settings/emailFact.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { openTransfers } from '#renderer/porting/portStages.ts'
import { missingForCarriers } from '#renderer/practice/details/identityWords.ts'
import { businessDetailsOf } from '#shared/practice/businessDetails.ts'
import { listOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'

import { firstRunItems, type FirstRunFacts } from './firstRunItems.ts'

/** Each holds the ids of practices. */
const hiddenFor = storedValue('kivo.firstRun.hidden', textsIn, { outlivesSignOut: true })
const aloneFor = storedValue('kivo.firstRun.worksAlone', textsIn, { outlivesSignOut: true })
const heardFor = storedValue('kivo.firstRun.greetingHeard', textsIn, { outlivesSignOut: true })

/**
 * Null is how the facts below say “unknown”, so one slow or failing source costs only its own
 * item's certainty.
 */
const orNull = <T>(read: Promise<T>) => withTimeout(read).catch(() => null)

/**
 * Three answers: null for a failed or empty read, true for a tax ID on file, false for none.
 */
function einOk(business: Record<string, unknown>): boolean | null {
  if (business.error !== undefined || Object.keys(business).length === 0) return null
  const digits = (value: unknown) => textOf(value).replaceAll(/\D/g, '').length
  // Punctuation is dropped before counting: “12-3456789” has nine digits and passes. The last four
  // must be exactly four, so “123” doesn't pass. A registered brand passes without any digits.
  return business.brand_registered === true || digits(business.ein) >= 4 || digits(business.ein_last4) === 4
}

/**
 * For a registered brand, or after a failed read, only the carriers' own status counts. Otherwise
 * the practice counts as being with them as soon as no detail that they ask for is missing.
 */
function isWithCarriers(business: Record<string, unknown>): boolean {
  if (business.error !== undefined || business.brand_registered === true) return business.brand_status === 'in_review'
  return missingForCarriers(businessDetailsOf(business)).length === 0
}

/** Each source falls back on its own, so that this never rejects. */
async function readFacts() {
  const { lineControls, lines, profile, users, forms, porting } = window.kivo
  const [identity, businessInfo, hours, serverLines, devices, people, formList, ports, server, email] =
    await Promise.all([
      orNull(lineControls.practiceIdentity()),
      orNull(lines.getBusinessInfo()),
      orNull(lineControls.hours()),
      orNull(lineControls.all()),
      orNull(profile.devices()),
      orNull(users.list()),
      orNull(forms.list()),
      orNull(porting.list()),
      orNull(lineControls.onboardingState()),
      orNull(emailFact()),
    ])
  const business = recordOf(businessInfo)
  // Fax numbers don't count, since moving one gives the practice no number to call or text from.
  // Of three other transfers with one in stage `draft`, two count as open and one as a draft.
  const transfers = openTransfers(ports ?? []).filter(({ kind }) => kind !== 'fax')
  const draftTransfers = transfers.filter(({ stage }) => stage === 'draft').length
  // The `&&` chains keep “unknown” apart from “none”: a failed read of the forms stays null, while
  // an empty list gives 0. The hook adds the fields that are missing here.
  return {
    openTransfers: transfers.length - draftTransfers,
    draftTransfers,
    identity,
    einOk: einOk(business),
    hoursSet: hours && hours.hours !== null,
    customGreeting: !!serverLines?.some(({ voicemail_greeting }) => textOf(voicemail_greeting).trim()),
    texting: business.brand_status === 'approved' || !!serverLines?.some(({ sms_enabled }) => sms_enabled),
    withCarriers: isWithCarriers(business),
    phoneDevice: !!devices?.some(({ platform, os }) => ['ios', 'android'].includes(platform ?? os ?? '')),
    people: listOf(people).length,
    forms: formList && formList.forms.length,
    server,
    email,
  } satisfies Partial<FirstRunFacts>
}

export function useFirstRun({
  session,
  lines,
  linesStatus,
  admin,
  owner,
}: Pick<ShellProps, 'session' | 'lines' | 'linesStatus' | 'admin' | 'owner'>) {
  const practiceId = session.practice_id ?? ''
  const hidden = useStore(hiddenFor).includes(practiceId)
  const worksAlone = useStore(aloneFor).includes(practiceId)
  const greetingHeard = useStore(heardFor).includes(practiceId)
  // With unknown lines it would offer a first number to a practice that may have one.
  const enabled = admin && !hidden && linesStatus !== 'unknown'
  // The number of lines is part of the key, so the facts read for a practice without a line aren't
  // taken for those of one that has just got its first.
  const { data, reload } = useLoad({
    key: ['today', 'firstRun', practiceId, lines.length],
    load: readFacts,
    enabled,
    live: { pageEvents: ['kivo:practice-hours-saved'], focus: false, pollMs: false },
    keepPrevious: true,
  })

  // False while disabled, even if an earlier load left data behind, so `items` turns null as soon
  // as the list is hidden. Texting is checked again against the current lines, which may be newer
  // than the loaded facts.
  const facts = enabled &&
    data && {
      ...data,
      lines: lines.length,
      owner,
      greetingHeard,
      worksAlone,
      texting: data.texting || lines.some(({ sms_enabled }) => sms_enabled),
      portalUrl: kivoConfig.authPortalUrl,
    }
  // The set keeps a practice from being stored twice, and the ids of other practices stay as they
  // are.
  const withPractice = (ids: string[]) => [...new Set([...ids, practiceId])]
  return {
    items: facts ? firstRunItems(facts) : null,
    hidden,
    loading: enabled && !data,
    // Also switches off the load above, as `enabled` depends on `hidden`.
    hide: () => hiddenFor.set(withPractice),
    // Finishes the voicemail item without a custom greeting.
    heard: () => heardFor.set(withPractice),
    // Marks the team item as done and skipped, whatever the service's own step says.
    workAlone: () => aloneFor.set(withPractice),
    reload,
  }
}

export type FirstRunState = ReturnType<typeof useFirstRun>
