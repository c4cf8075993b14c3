/*
 * Edits a sign-up element: its list, the kind of box, the consent words and the email question it
 * relies on. subscribeKind works out the kind, which decides the fields, hints and warnings that
 * are drawn. Edits meet in change, which gives updateSubscribe the practice name and the known
 * lists, then sends the new spec out through onSpec. Problems are shown beside the fields and
 * don't stop the author from editing.
 */
import { changeElement, mapElements } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { ListSelect } from '#renderer/newsletters/lists/ListSelect.tsx'
import type { MailingList } from '#shared/email/mailingLists.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import {
  isSignupOnlyForm,
  isSubscribeElement,
  subscribeKind,
  subscribePlaceholder,
  type SubscribeElement,
  type SubscribeKind,
} from '#shared/formspec/subscribe.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { ChoiceField, SelectField, SwitchField, TextField } from '#ui/panel/PanelFields.tsx'

import type { ElementEditorProps } from './editorProps.ts'
import { emailFieldFor, emailQuestions, SUBSCRIBE_PROBLEM, updateSubscribe } from './subscribeEdits.ts'

/**
 * The "submit" kind is left out because it can't be chosen here. An element that has it gets a
 * note with a button to switch to an email box instead.
 */
const KINDS = [
  { value: 'email', label: 'Email' },
  { value: 'checkbox', label: 'Checkbox' },
  { value: 'phone', label: 'Phone' },
] as const

/**
 * The Record type demands an entry for "submit" too, though the picker that shows these hints
 * isn't drawn for that kind.
 */
const KIND_HINT: Record<SubscribeKind, string> = {
  email: 'A box for their email address.',
  checkbox: 'A box to tick. The address comes from the form’s Email question.',
  phone: 'A box for their mobile number, for texts.',
  submit: '',
}
/**
 * These name the same property, el.label, by the part it plays for clients in each kind.
 */
const WORDS_LABEL: Record<SubscribeKind, string> = {
  email: 'Consent words',
  phone: 'Consent words',
  checkbox: 'Words next to the box',
  submit: 'Line under the button',
}

/**
 * Explains the words as they stand. A brace means that a name is still to be filled in, so the
 * hint tells which; without one, it tells how the words are kept.
 */
function wordsHint(label: string, kind: SubscribeKind): string {
  if (label.includes('{'))
    return kind === 'checkbox'
      ? '{list} and {practice} are filled in with the real names when you pick a list.'
      : '{practice} is filled in with your practice’s name.'
  return kind === 'email' || kind === 'phone'
    ? 'Shown in small text under the box. Saved as clients see it, with your consent record.'
    : 'Saved as clients see it, with your consent record.'
}

/** As if every sign-up had its list, so that the hint is true from the start. */
const onlySignsUp = (spec: FormSpec) =>
  isSignupOnlyForm(
    mapElements(spec, (element) =>
      isSubscribeElement(element) && !element.list_id ? { ...element, list_id: 'any' } : element,
    ),
  )

export function SubscribeFields({
  spec,
  el,
  onSpec,
  practiceName,
}: ElementEditorProps<SubscribeElement> & { practiceName: string }) {
  const { available, lists } = useMailingLists()
  const kind = subscribeKind(el)
  // These kinds collect the address or number in a box of their own. The others, "checkbox" and
  // "submit", take the address from the form's Email question, so they get the question picker
  // further down instead of a placeholder and a Required switch.
  const hasBox = kind === 'email' || kind === 'phone'
  // Needs a stored id and a definite yes on availability. An element without a list, or a server
  // without lists, is therefore not reported as having a deleted one.
  const isGone = !!el.list_id && available === true && !lists?.some(({ list_id }) => list_id === el.list_id)
  // Used in two ways: as the choices for kinds without a box, and to warn that a form with an
  // email box may ask for the address twice.
  const emails = emailQuestions(spec)

  // The common way out for edits in this panel. Just the list picker passes picked; other edits
  // rely on the lists already loaded.
  function change(patch: Parameters<typeof updateSubscribe>[2], picked?: MailingList) {
    // The picked list is put first so that it is in the context even when the loaded lists don't
    // hold it. Before loading, other edits pass an empty array.
    const context = { practice: practiceName, lists: picked ? [picked, ...(lists ?? [])] : (lists ?? []) }
    // The callback takes no argument: the new element is built from el as rendered, and
    // changeElement puts it in place by id.
    onSpec(changeElement(spec, el.id, () => updateSubscribe(spec, el, patch, context)))
  }
  // Availability is tested first, since asking for a pick makes no sense while the list select is
  // disabled.
  function listHint() {
    if (available === false) return 'Lists aren’t on your Kivo server yet.'
    return el.list_id
      ? 'People who subscribe show up in Newsletters › Lists.'
      : 'Pick the list people join. You can’t publish without one.'
  }

  // Required counts as on unless it is false. The grey placeholder is made from a copy of the
  // element with its own placeholder blanked, so it shows the default wording. The STOP warning
  // wants the whole word in either case: "Reply stop to end" passes, "nonstop" doesn't. Blank
  // words skip that warning because the field already shows an error. The email question shown
  // comes from emailFieldFor rather than straight from the stored id, and with no such question an
  // error line takes the picker's place.
  return (
    <>
      <Field label="List" announce {...(isGone && { error: SUBSCRIBE_PROBLEM.deleted })} hint={listHint()}>
        {({ id }) => (
          <ListSelect
            id={id}
            value={el.list_id}
            valueName={el.list_name}
            isGone={isGone}
            onPick={(list) => change({ list_id: list.list_id }, list)}
          />
        )}
      </Field>
      {kind === 'submit' ? (
        <div className="kivo-inspector__note">
          <strong>Older signup style</strong>
          <p>
            The form’s button subscribes them, using its Email question. Switch to an Email field so the signup has its
            own box. Nothing is removed.
          </p>
          <ActionButton onClick={() => change({ input: 'email' })}>Switch to Email field</ActionButton>
        </div>
      ) : (
        <ChoiceField
          label="Type"
          hint={KIND_HINT[kind]}
          options={KINDS}
          value={kind}
          onChange={(input) => change({ input })}
        />
      )}
      {hasBox && (
        <>
          <TextField
            label="Placeholder"
            maxLength={200}
            placeholder={subscribePlaceholder({ ...el, placeholder: '' })}
            value={el.placeholder}
            onChange={(placeholder) => change({ placeholder })}
          />
          <SwitchField label="Required" checked={el.required !== false} onChange={(required) => change({ required })} />
        </>
      )}
      <TextField
        label={WORDS_LABEL[kind]}
        maxLength={500}
        lines={hasBox ? [2, 5] : [1, 5]}
        error={!el.label.trim() && SUBSCRIBE_PROBLEM.words}
        hint={wordsHint(el.label, kind)}
        value={el.label}
        onChange={(label) => change({ label })}
      />
      {kind === 'phone' && el.label.trim() && !/\bstop\b/i.test(el.label) && (
        <ErrorLine>
          These words no longer mention STOP. Texting rules expect people to be told how to stop texts.
        </ErrorLine>
      )}
      <Hint>
        The consent line always shows.{' '}
        {kind === 'phone'
          ? 'These words are what people agree to.'
          : 'It follows your words, and says how the address is used.'}
      </Hint>
      {!hasBox &&
        (emails.length > 0 ? (
          <SelectField
            label="Email question"
            hint={
              emails.length > 1
                ? 'The address people are subscribed with.'
                : 'Picked for you: the form’s email question.'
            }
            options={emails.map((question) => ({ value: question.id, label: elementTitle(question) }))}
            value={emailFieldFor(spec, el)?.id}
            onChange={(email_field_id) => change({ email_field_id })}
          />
        ) : (
          <ErrorLine>Add an Email question. A checkbox signup needs one to know where to send.</ErrorLine>
        ))}
      {kind === 'phone' && <Hint>Text only people who asked for it, and stop when they reply STOP.</Hint>}
      {kind === 'email' && emails.length > 0 && (
        <Hint>This form also has an Email question. Remove it if the form now asks twice.</Hint>
      )}
      <Hint>
        {kind === 'checkbox'
          ? 'A checkbox is never required. People can unsubscribe from any email.'
          : onlySignsUp(spec)
            ? 'This form only signs people up, so signups go to the list and skip the Inbox.'
            : 'This form asks more than a name, so each signup also lands in the Inbox.'}
      </Hint>
    </>
  )
}
