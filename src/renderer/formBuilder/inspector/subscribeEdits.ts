// Keeps a Subscribe question consistent while it is edited.
import { mapElements, patched } from '#renderer/formspec/edit/elements.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import type { ElementOf, FormSpec } from '#shared/formspec/formSpec.ts'
import {
  fillSubscribeNames,
  isSubscribeElement,
  subscribeKind,
  type SubscribeElement,
  type SubscribeKind,
} from '#shared/formspec/subscribe.ts'

/**
 * Default label for each kind, with marks that fillSubscribeNames fills. isDefaultLabel compares
 * saved labels with these sentences, so a label saved under another wording counts as the
 * practice's own and is no longer rewritten.
 */
const WORDS: Record<SubscribeKind, string> = {
  email: 'By subscribing you agree to get emails from {practice}. Unsubscribe anytime.',
  checkbox: 'Sign me up for {list} from {practice}.',
  phone: 'By subscribing you agree to get texts from {practice}. Message and data rates may apply. Reply STOP to stop.',
  submit: 'By sending this form you subscribe to {list} from {practice}.',
}
/**
 * Its keys also define which kinds have a text box, because isBoxKind narrows to them.
 */
const PLACEHOLDER = { email: 'Your email', phone: 'Your mobile number' }

type KnownList = Pick<MailingList, 'list_id' | 'name'>

export interface SubscribeContext {
  practice: string
  lists: readonly KnownList[]
}

/**
 * What an edit may set. list_name is left out because updateSubscribe derives it from list_id.
 */
type SubscribeChange = Partial<
  Pick<SubscribeElement, 'list_id' | 'input' | 'label' | 'placeholder' | 'required' | 'email_field_id'>
>

/** Words that Kivo wrote, whichever names they have been filled with. The practice's own are never replaced. */
function isDefaultLabel({ label, list_name }: SubscribeElement, { practice, lists }: SubscribeContext): boolean {
  // Undefined stands for a label whose list mark is unfilled, list_name for a list since renamed
  // or deleted. With one list that makes 3 names, times 4 sentences and 2 practice values: up to
  // 24 comparisons. 'Sign me up for Old from Willow.' matches through list_name 'Old'.
  const names = [undefined, list_name, ...lists.map(({ name }) => name)]
  return Object.values(WORDS).some((words) =>
    names.some((list) => [undefined, practice].some((name) => fillSubscribeNames(words, name, list) === label)),
  )
}

const isBoxKind = (kind: SubscribeKind): kind is keyof typeof PLACEHOLDER => kind === 'email' || kind === 'phone'

/**
 * In form order, which makes the first one the fallback in emailFieldFor.
 */
export const emailQuestions = ({ elements }: FormSpec): ElementOf<'email'>[] =>
  elements.filter((element) => element.type === 'email')

/** The question whose answer is signed up. */
export function emailFieldFor(spec: FormSpec, { email_field_id }: SubscribeElement): ElementOf<'email'> | undefined {
  const questions = emailQuestions(spec)
  // An id that points to no email question falls back to the first one. The result is undefined
  // just when the form has no email question.
  return questions.find(({ id }) => id === email_field_id) ?? questions[0]
}

/**
 * Returns a new element and leaves the given one as it was. The old element is still needed below
 * to tell what changed and whether its words were defaults.
 */
export function updateSubscribe(
  spec: FormSpec,
  element: SubscribeElement,
  change: SubscribeChange,
  context: SubscribeContext,
): SubscribeElement {
  const next: SubscribeElement = { ...element, ...change }
  // Setting input discards mode, and this must happen before subscribeKind reads the element. The
  // delete touches the fresh copy only.
  if (change.input) delete next.mode
  const kind = subscribeKind(next)
  const isNewKind = kind !== subscribeKind(element)
  const list = context.lists.find(({ list_id }) => list_id === next.list_id)
  // A known list gives its current name. An id that isn't among the lists keeps the stored name,
  // and no id clears it.
  const list_name = list?.name ?? (next.list_id ? next.list_name : undefined)

  // Other edits, such as one to the placeholder, leave a finished label alone. A label with an
  // open mark may be filled on any edit.
  const mayReword = change.list_id !== undefined || isNewKind || element.label.includes('{')
  // A label in the change wins, even an empty one, since only undefined counts as not given.
  if (change.label === undefined && mayReword && isDefaultLabel(element, context)) {
    next.label = fillSubscribeNames(WORDS[kind], context.practice, list_name)
  }
  // patched removes keys whose value is undefined, so show_consent goes away on each update.
  const common = { list_name, show_consent: undefined }
  // Kinds without a text box take the address from an email question, so its id is pinned here and
  // the text box's own settings are dropped.
  if (!isBoxKind(kind)) {
    const email_field_id = emailFieldFor(spec, next)?.id
    return patched(next, { ...common, placeholder: undefined, required: undefined, email_field_id }) as SubscribeElement
  }
  // Judged on the old element: either default counts, so the email placeholder is still known as
  // ours after a switch to phone.
  const hadDefault = !element.placeholder || Object.values(PLACEHOLDER).includes(element.placeholder)
  // From a tick box to phone the old placeholder is missing and the kind is new, so 'Your mobile
  // number' is set. A custom 'Work email' isn't a default and survives the same switch.
  const isReplaced = change.placeholder === undefined && (isNewKind || !next.placeholder) && hadDefault
  // required falls back to true only when it is unset, so an explicit false is kept.
  return patched(next, {
    ...common,
    placeholder: isReplaced ? PLACEHOLDER[kind] : next.placeholder,
    required: next.required ?? true,
    email_field_id: undefined,
  }) as SubscribeElement
}

/** For publishing: lists may have been renamed since the form was built. */
export const syncSubscribeNames = (spec: FormSpec, lists: readonly KnownList[], practice: string): FormSpec =>
  mapElements(spec, (element) => {
    const list = isSubscribeElement(element) && lists.find(({ list_id }) => list_id === element.list_id)
    // A list that isn't found leaves the element as it is, old name included; subscribeProblem
    // reports that case. The second type check is there for the compiler, which doesn't narrow
    // element through list.
    if (!list || !isSubscribeElement(element)) return element
    // Tested against the element's old list_name, so a label filled before the rename still counts
    // as a default.
    const label = isDefaultLabel(element, { practice, lists })
      ? fillSubscribeNames(WORDS[subscribeKind(element)], practice, list.name)
      : element.label
    return patched(element, { label, list_name: list.name })
  })

export const SUBSCRIBE_PROBLEM = {
  deleted: 'This list was deleted. Pick another.',
  words: 'Add the words clients see.',
}

/** What keeps the question from being published. `listIds` is null while the lists aren't known. */
export function subscribeProblem(
  spec: FormSpec,
  element: SubscribeElement,
  listIds: readonly string[] | null,
): string | null {
  // The first problem found is the one shown, so the order of these checks is the order in which
  // the user is led through them.
  if (!element.list_id) return 'Pick a list for signups.'
  // While listIds is null this check is skipped, so a list isn't called deleted before the lists
  // are known.
  if (listIds && !listIds.includes(element.list_id)) return SUBSCRIBE_PROBLEM.deleted
  if (!isBoxKind(subscribeKind(element)) && !emailFieldFor(spec, element))
    return 'Add an Email question. A checkbox signup needs one.'
  // A label of spaces alone counts as missing.
  return element.label.trim() ? null : SUBSCRIBE_PROBLEM.words
}
