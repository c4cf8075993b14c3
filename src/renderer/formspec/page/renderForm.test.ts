/*
 * Draws whole forms into the document and checks them from outside: by roles, labels and texts as
 * a client meets them, and by the answers that reach the host's callbacks. A test hands its
 * elements, or a ready spec, to the shared helper, acts on the page, and then reads the kept
 * answers or the recorded sends. Role queries skip hidden elements, which several tests use to
 * tell whether something is in view.
 */
import { fireEvent } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import { buildDefaultTheme, completeFormSpec } from '#shared/formspec/formDefaults.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'

import { showForm, specOf } from './testForm.ts'

/**
 * Spread into an element, this hides it until the checkbox below is ticked; the rule's field must
 * match that checkbox's id.
 */
const whenTicked = { visibility: { when: { field: 'more', op: 'equals' as const, value: true } } }
const more = buildElement('checkbox', { id: 'more', label: 'More' })

test('a failed send opens the folded section; the mended form is sent once, also on a double press', async () => {
  const { page, onSubmit } = showForm([
    buildElement('section', { id: 's', title: 'Details', collapsible: true, collapsed: true, children: ['q'] }),
    buildElement('text', { id: 'q', label: 'Town', required: true }),
  ])
  // A promise that never settles keeps the form in its sending state, so the second press of the
  // double click below meets a send still under way.
  onSubmit.mockReturnValue(new Promise(() => {}))
  // The box is null here because the section is folded, not because it is missing.
  expect(page.queryByRole('textbox')).toBeNull()
  await userEvent.click(page.getByRole('button', { name: 'Submit' }))
  // The focus shows that the section was opened and the client taken to the fault; the description
  // shows that the message is tied to the box.
  expect(document.activeElement).toBe(
    page.getByRole('textbox', { name: 'Town', description: 'This field is required.' }),
  )

  // The keys go to whatever has the focus, so this relies on the step before. Once messages are
  // shown, each change checks the answers again, and the message goes without another press.
  await userEvent.keyboard('Salem')
  expect(page.queryByText('This field is required.')).toBeNull()
  await userEvent.dblClick(page.getByRole('button', { name: 'Submit' }))
  // The outer list has one entry, so the second press sent nothing. The honeypot travels along
  // empty.
  expect(onSubmit.mock.calls).toEqual([[{ q: 'Salem', __hp: '', __submit_elapsed_ms: expect.any(Number) }]])
})

test.each(['multi', 'single'] as const)('"Other" in a %s group counts while it is ticked', async (selection) => {
  const { page, values, draw } = showForm([buildElement('checkbox_group', { id: 'q', selection, allow_other: true })])
  const choice = (name: string) =>
    page.getByRole<HTMLInputElement>(selection === 'multi' ? 'checkbox' : 'radio', { name })
  // Nobody clicks "Other" here: typing in its box is what ticks it.
  await userEvent.type(page.getByRole('textbox', { name: 'Other' }), 'Sleep')
  expect([choice('Other').checked, values().q__other]).toEqual([true, 'Sleep'])

  await userEvent.click(choice('Option 2'))
  // In a single group, picking Option 2 has already unticked "Other"; in a multi group it stays
  // ticked until it is clicked.
  if (selection === 'multi') await userEvent.click(choice('Other'))
  // The typed "Sleep" has to leave the answers along with the tick, or it would be sent for a
  // choice nobody made.
  expect(values()).toEqual({ q: selection === 'multi' ? ['option_2'] : 'option_2' })
  // Drawing again builds new controls from the kept answers, so the ticks below prove that the
  // answers alone are enough to restore them.
  draw()
  expect([choice('Option 2').checked, choice('Other').checked]).toEqual([true, false])
})

test('a choice that the practice worded is sent with its words, and a number as it was typed', async () => {
  const group = { allow_other: true, other_label: 'None of these' }
  const { page, onSubmit } = showForm([
    buildElement('checkbox_group', { id: 'q', ...group }),
    buildElement('number', { id: 'member' }),
  ])
  await userEvent.click(page.getByRole('checkbox', { name: 'None of these' }))
  // The answer has to stay a string: as a number, 0012 would become 12 and a member number would
  // lose its zeros.
  await userEvent.type(page.getByRole('spinbutton'), '0012')
  await userEvent.click(page.getByRole('button', { name: 'Submit' }))
  // Nothing was typed beside the ticked choice, so its label is sent as the text.
  expect(onSubmit.mock.calls).toMatchObject([[{ q: ['__other__'], q__other: 'None of these', member: '0012' }]])
})

test('a pasted answer that is too long stays whole, and the form says so', async () => {
  // The pasted text has 22 characters against a limit of 10. A maxlength attribute would cut it
  // silently, and the client might not notice that the end is gone.
  const { page, onSubmit } = showForm([buildElement('textarea', { id: 'q', validation: { kind: 'len', max_len: 10 } })])
  const box = page.getByRole<HTMLTextAreaElement>('textbox')
  await userEvent.click(box)
  await userEvent.paste('I take two pills a day')
  await userEvent.click(page.getByRole('button', { name: 'Submit' }))
  // This is a check in itself: getByText throws if the message isn't there.
  page.getByText('Use 10 characters or fewer.')
  expect(box.value).toBe('I take two pills a day')
  expect(onSubmit).not.toHaveBeenCalled()
})

test('an address follows its country, and sends no state that its list can’t show', () => {
  const { page, values } = showForm([buildElement('address', { id: 'a', parts: ['state', 'postal', 'country'] })])
  const type = (name: string, value: string) =>
    fireEvent.input(page.getByRole('textbox', { name }), { target: { value } })
  // The country comes first because the labels depend on it: the other two boxes are found by the
  // names they carry for Canada, and further down by the one for the USA.
  type('Country', 'Canada')
  type('State, province or region', 'Ontario')
  type('Postal code', 'k1a 0b1')
  expect(values()).toMatchObject({ a__state: 'Ontario', a__postal: 'K1A 0B1' })
  type('Country', 'USA')
  type('Zipcode', '972011234')
  // Ontario isn't among the states of the USA, so it is emptied instead of being sent unseen. The
  // nine digits get their hyphen after the fifth.
  expect(values()).toMatchObject({ a__state: '', a__postal: '97201-1234' })
})

test('a signature whose date is locked gets one, and the time of its last mark', () => {
  // Months count from 0, so this is 4 March, 21:00 local time. In a zone five hours behind UTC it
  // is already 5 March there, so a date taken from UTC would fail the check below.
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 21) })
  onTestFinished(() => void vi.useRealTimers())
  // There is no default date and the client can't enter one, so the date has to come from the act
  // of signing.
  const signature_config = { mode: 'type', default_date: 'none', allow_date_edit: false } as const
  const { page, values } = showForm([buildElement('signature', { id: 's', signature_config })])
  fireEvent.input(page.getByLabelText('Typed name'), { target: { value: 'Maya' } })
  // The faked clock stands still, so the time read here equals the one taken at the mark.
  expect(values().s).toMatchObject({ signed_date: '2026-03-04', captured_at: new Date().toISOString() })
})

test('files are refused for size and kind one by one, and for their number all together', () => {
  const { container, page, values } = showForm([
    buildElement('file', { id: 'f', max_files: 2, max_size_mb: 1, accept: ['.PDF', 'image/*'] }),
  ])
  const drop = (...files: File[]) =>
    fireEvent.drop(page.getByRole('button', { name: /browse/ }), { dataTransfer: { files } })
  // The first file is one byte over 1 MB and the third has the wrong ending, but scan.pdf between
  // them is kept: ".PDF" matches in either case. The alert names the last refusal, with the file's
  // name as text and not as markup.
  drop(new File([new Uint8Array(2 ** 20 + 1)], 'big.pdf'), new File([''], 'scan.pdf'), new File([''], '<b>.exe'))
  expect(page.getByRole('alert').textContent).toBe('<b>.exe is not an accepted file type.')
  // One file is held already, so these two would make three. The first, accepted by its type
  // image/png since its name has no ending, takes the last place, and b.pdf is refused.
  drop(new File([''], 'a', { type: 'image/png' }), new File([''], 'b.pdf'))
  expect(page.getByRole('alert').textContent).toBe('Maximum 2 files allowed.')
  expect(values().f).toMatchObject([{ file: { name: 'scan.pdf' } }, { file: { name: 'a' } }])

  // With the last file gone the answer itself is gone too; an empty list would count as a
  // leftover.
  for (const name of ['Remove a', 'Remove scan.pdf']) fireEvent.click(page.getByRole('button', { name }))
  expect([values(), container.querySelector('.kivo-file__item')]).toEqual([{}, null])
})

test('an inline submit button is never put into a section that a rule hides', () => {
  const spec = specOf(
    more,
    buildElement('section', { children: ['q'], ...whenTicked }),
    buildElement('text', { id: 'q' }),
  )
  // The box `more` is not ticked, so the section around q is hidden, and a button set beside q
  // would vanish with it. The given spec replaces the one built from the empty list.
  const { page } = showForm([], { formSpec: { ...spec, submission: { ...spec.submission, inline_submit: true } } })
  expect(page.queryByRole('button', { name: 'Submit' })).not.toBeNull()
})

test('a form that only signs up asks for its first box', async () => {
  const box = buildElement('subscribe', { list_id: 'news', required: false })
  const { page } = showForm([
    { ...box, id: 'a' },
    { ...box, id: 'b' },
  ])
  // Neither box is required by itself, yet a send without any tick would sign nobody up. One
  // message is enough, and it stands at the first box.
  await userEvent.click(page.getByRole('button', { name: 'Subscribe' }))
  expect(
    page.getAllByText('This field is required.').map(({ parentElement }) => parentElement?.dataset.elementId),
  ).toEqual(['a'])
})

test('the builder’s preview keeps hidden, empty and unknown elements in view, and shows the error look on questions', () => {
  // "constructor" is a name that every plain object inherits, so a careless lookup by type would
  // find something instead of reporting an unknown element.
  const elements = [
    more,
    buildElement('text', { id: 'q', ...whenTicked }),
    buildElement('section', { layout_mode: 'row' }),
    { id: 'x', type: 'constructor' },
  ]
  const { container, page } = showForm(elements as FormElement[], { mode: 'editPreview', state: 'error' })
  expect(page.getByText('Shown when More is checked').parentElement?.className).toBe(
    'kivo-field kivo-edit-block is-logic-hidden',
  )
  expect(container.textContent).toMatch(/MoreThis field is required\..*Empty rowUnsupported element/)
})

test.each([
  { href: '/next', shown: ['https://example.com/', '/next'] },
  ...['//evil.example', '/\\evil.example', '/\t/evil.example', 'https://example.com/next'].map((href) => ({
    href,
    shown: ['https://example.com/'],
  })),
])('after sending, links lead only to https addresses and to this site: $href', ({ href, shown }) => {
  const spec = specOf()
  // Of these three only the https address is left, trimmed and with the slash that URL parsing
  // adds. The script address and plain http give no link.
  spec.states.success.actions = [' https://example.com', 'javascript:alert(1)', 'http://example.com'].map((to) => ({
    type: 'link',
    label: 'Go',
    href: to,
  }))
  const { page } = showForm([], { formSpec: spec, state: 'success', continueAction: { label: 'Next', href } })
  expect(page.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual(shown)
})

test.each([
  { why: 'the classic look takes every value', look: 'default', custom_look: false, gives: ['#112233', '60px', 'a;b'] },
  { why: 'the client look takes only colours', look: 'client-v2', custom_look: false, gives: ['#112233', '', ''] },
  {
    why: 'a custom client look is clamped and checked',
    look: 'client-v2',
    custom_look: true,
    gives: ['#112233', '48px', ''],
  },
] as const)('$why', ({ look, custom_look, gives }) => {
  // The radius of 60 and the font "a;b" tell the looks apart: 60px and the raw text in the classic
  // one, nothing in the plain client look, 48px and no font in the custom one. The brand colour's
  // leading space is dropped in all three.
  const themeSpec = { ...buildDefaultTheme(), custom_look, shape: { radius: 60 }, typography: { font_family: 'a;b' } }
  const { style } = showForm([], { look, themeSpec, brandColor: ' #112233' }).container.querySelector('div') ?? {}
  expect(['button-bg', 'radius', 'font-family'].map((name) => style?.getPropertyValue(`--kivo-${name}`))).toEqual(gives)
})

test('a stored form with values of the wrong kind is drawn all the same', () => {
  const damaged = [
    { type: 'text', label: 'Nameless' },
    { id: 1, type: 'text', label: {} },
    { id: 'f', type: 'file', accept: 'image/*' },
    { id: 'n', type: 'name', parts: 'first' },
    { id: 'q', type: 'text', label: 'Town' },
  ]
  // The damaged elements pass through completeFormSpec first, as the drawing code expects
  // completed ones. The sound question at the end shows that none of those before it stopped the
  // drawing.
  const { page } = showForm(completeFormSpec({ elements: damaged }, { kind: 'contact', name: 'Intake' }).elements)
  expect(page.getByRole('textbox', { name: 'Town' })).toBeDefined()
})
