/*
 * Tests the whole builder through its screen, with the bridge to the main process replaced by
 * mocks. `openBuilder` sets up the mocks, renders the form and returns them, so that a test can
 * change an answer midway and look at what was sent. Several tests unmount and call `show` again
 * to stand for leaving and reopening. The mocks stay in place then, so whatever survives was kept
 * outside the component.
 */
import { render, screen, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { field, formOf } from '#renderer/formspec/edit/testForms.ts'
import type { FormConfig, FormRow } from '#shared/forms/forms.ts'
import type { ElementOf, FormElement } from '#shared/formspec/formSpec.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { FormBuilder } from './FormBuilder.tsx'

/**
 * Holds a few fields only, and the cast hides the others. Code that reads another field of the row
 * gets undefined in these tests.
 */
const ROW = {
  form_id: 'f',
  name: 'Intake',
  mode: 'secure_intake',
  is_enabled: true,
  recipients: [],
} as unknown as FormRow

/**
 * Opening takes several asynchronous calls, so this waits for the title box before a test goes on.
 * It returns `unmount` for tests that leave the form.
 */
async function show() {
  const { unmount } = render(
    <KivoThemeProvider>
      <FormBuilder formId="f" admin onNavigate={() => {}} />
    </KivoThemeProvider>,
  )
  await screen.findByRole('textbox', { name: 'Form title' })
  return unmount
}

/**
 * Without elements the form gets one text question called "Name". `getDraft` answers null, so a
 * form opens as it was published, at version 4. `preview` has no answer, and a test that uses it
 * has to give one.
 */
async function openBuilder(...elements: FormElement[]) {
  const config = {
    form_spec: formOf(elements.length > 0 ? elements : field('q', 'text', { label: 'Name' })),
    theme_spec: {},
    config_version: 4,
  } as FormConfig
  const played = {
    list: vi.fn<KivoBridge['forms']['list']>(async () => ({ forms: [ROW], practice_slug: null })),
    getConfig: vi.fn<KivoBridge['forms']['getConfig']>(async () => config),
    getDraft: vi.fn<KivoBridge['forms']['getDraft']>(async () => null),
    saveDraft: vi.fn<KivoBridge['forms']['saveDraft']>(async () => {}),
    clearDraft: vi.fn<KivoBridge['forms']['clearDraft']>(async () => {}),
    publish: vi.fn<KivoBridge['forms']['publish']>(async () => ({ config_version: 5 })),
    preview: vi.fn<KivoBridge['forms']['preview']>(),
  }
  const openExternal = vi.fn<KivoBridge['system']['openExternal']>(async () => {})
  // Reading the booking lines fails unless a test says otherwise.
  const lines = vi.fn<KivoBridge['lines']['list']>(() => Promise.reject(new Error('offline')))
  const lineControls = { all: async () => [], hours: async () => null }
  playKivo({ forms: played, system: { openExternal }, lines: { list: lines }, lineControls })
  // `show` renders the form, which reads `window.kivo` at once, so it has to come after
  // `playKivo`.
  return { ...played, config, lines, openExternal, unmount: await show() }
}

const title = () => screen.getByRole('textbox', { name: 'Form title' })
const publish = () => userEvent.click(screen.getByRole('button', { name: 'Publish changes' }))

test('what was edited while publishing stays a change, and a failed refresh doesn’t undo the success', async () => {
  const { publish: sent, list } = await openBuilder()
  // Keeps the publishing open until `finish` is called, which leaves time to type in between.
  let finish = (_answer: { config_version: number }) => {}
  sent.mockReturnValue(new Promise((resolve) => (finish = resolve)))
  await userEvent.type(title(), '!')
  await publish()
  // Typed after the form was sent: "Intake!" goes out, and the question mark remains as the one
  // change not published.
  await userEvent.type(title(), '?')
  // Rereading the list fails from here on, but the publishing itself still succeeds and has to be
  // shown as a success.
  list.mockRejectedValue(new Error('offline'))
  finish({ config_version: 5 })
  await screen.findByText('Changes published')
  await screen.findByText(/1 change not published/)
  expect(sent).toHaveBeenCalledWith('f', expect.objectContaining({ public_title: 'Intake!', config_version: 4 }))
})

test('a version that a colleague published meanwhile is replaced only after asking', async () => {
  const { publish: sent } = await openBuilder()
  // Refuses once only, so the second try gets the usual answer.
  sent.mockRejectedValueOnce(new Error('NEWER_VERSION'))
  await userEvent.type(title(), '!')
  await publish()
  const question = within(await screen.findByRole('dialog', { name: 'Replace the published form?' }))
  expect(sent).toHaveBeenCalledOnce()
  await userEvent.click(question.getByRole('button', { name: 'Publish mine' }))
  await screen.findByText('Changes published')
  // The second call names no version, unlike the first, which is how it gets past the check for a
  // newer one.
  expect(sent.mock.lastCall?.[1]).not.toHaveProperty('config_version')
})

test('a colleague’s version can be opened instead, and Undo brings back what it replaced, also after a lock', async () => {
  const { publish: sent, config, getConfig, list, clearDraft, unmount } = await openBuilder()
  sent.mockRejectedValueOnce(new Error('NEWER_VERSION'))
  await userEvent.type(title(), '!')
  // The list and the config change before publishing, so that opening the other version finds the
  // title "Theirs" and version 9.
  list.mockResolvedValue({ forms: [{ ...ROW, public_title: 'Theirs' }], practice_slug: null })
  getConfig.mockResolvedValue({ ...config, config_version: 9 })
  await publish()
  await userEvent.click(await screen.findByRole('button', { name: 'Open that version' }))
  await expect.poll(() => title()).toHaveProperty('value', 'Theirs')
  await expect.poll(() => clearDraft).toHaveBeenCalled()
  // The screen locks.
  unmount()
  // `getDraft` still answers null here, so the undo steps have to come from what was kept in
  // memory.
  await show()
  await userEvent.click(screen.getByRole('button', { name: 'Undo' }))
  expect(title()).toHaveProperty('value', 'Intake!')
  await publish()
  // Undo brings back the words but not the old version number. The form goes out as based on
  // version 9, the one that was opened.
  expect(sent.mock.lastCall?.[1]).toMatchObject({ public_title: 'Intake!', config_version: 9 })
})

test('a form that was deleted meanwhile says so when it can’t be published', async () => {
  const { publish: sent, list } = await openBuilder()
  await userEvent.type(title(), '!')
  // Emptied only after the form was opened, so the form goes missing in between. The message then
  // names that reason instead of the error from publishing.
  list.mockResolvedValue({ forms: [], practice_slug: null })
  sent.mockRejectedValue(new Error('This form couldn’t load. Try again.'))
  await publish()
  expect(await screen.findByText('This form was deleted, or you can’t open it.')).toBeDefined()
})

test('publishing stops at the first problem by kind, and shows its question', async () => {
  // The first question depends on a field that doesn't exist, and the second has no PDF. That
  // makes two problems of different kinds.
  const { publish: sent } = await openBuilder(
    field('rule', 'text', { label: 'Why?', visibility: { when: { field: 'gone', op: 'exists' } } }),
    field('pdf', 'pdf_document', { label: 'Read this' }),
  )
  await userEvent.type(title(), '!')
  await publish()
  // The PDF question stands second in the form, yet its problem is named first: the kind decides,
  // not the position.
  await screen.findByText('Choose a PDF for “Read and accept a PDF”.')
  screen.getByRole('heading', { name: 'Read this', level: 2 })
  expect(sent).not.toHaveBeenCalled()
  await userEvent.click(screen.getByRole('button', { name: 'Errors, 2 to fix' }))
  await userEvent.click(await screen.findByRole('button', { name: /Why\?/ }))
  screen.getByRole('heading', { name: 'Why?', level: 2 })
})

test('a question or a choice without words, and a template’s blank, keep the form from being published', async () => {
  // Gives `choice_0` the label "Yes" and `choice_1` an empty one.
  const options = ['Yes', ''].map((label, at) => ({ value: `choice_${at}`, label }))
  // Each element brings one problem, which makes the 3 on the rail. The label of a single space
  // has to count as having no words.
  const { publish: sent } = await openBuilder(
    field('a', 'text', { label: ' ' }),
    field('b', 'radio', { label: 'Safe at home?', options }),
    field('c', 'paragraph', { text: 'A missed visit costs $[amount].' }),
  )
  await userEvent.type(title(), '!')
  await publish()
  await screen.findByText('“Short answer”: Write what this question asks.')
  await userEvent.click(screen.getByRole('button', { name: 'Errors, 3 to fix' }))
  await screen.findByRole('button', { name: /A missed visit costs .*Fill in “\[amount\]”/ })
  await screen.findByRole('button', { name: /Safe at home\? ?Write the words of each choice/ })
  expect(sent).not.toHaveBeenCalled()
})

test('a draft that can’t be stored says so and is stored on another try; one undone again is removed', async () => {
  const { saveDraft, clearDraft } = await openBuilder()
  // Only the first attempt fails, so "Try again" stores the draft.
  saveDraft.mockRejectedValueOnce(new Error('full'))
  await userEvent.type(title(), '!')
  await userEvent.click(await screen.findByRole('button', { name: 'Try again' }))
  await screen.findByText(/1 change not published/)
  expect(saveDraft.mock.lastCall?.[1]).toMatchObject({ public_title: 'Intake!', config_version: 4 })
  await userEvent.click(screen.getByRole('button', { name: 'Undo' }))
  await screen.findByText(/everything is published/)
  // Undoing the one edit leaves nothing to keep, so the draft is removed and not stored again.
  expect(clearDraft).toHaveBeenCalledOnce()
})

test('a draft that couldn’t be stored keeps its version when the form is opened again', async () => {
  const { config, getConfig, saveDraft, publish: sent, unmount } = await openBuilder()
  saveDraft.mockRejectedValue(new Error('full'))
  await userEvent.type(title(), '!')
  await screen.findByText(/Not saved on this computer/)
  unmount()
  // The published form moves on to version 9 while this one is closed. The edit was made on
  // version 4 and has to go out with that number, or a colleague's newer version would be replaced
  // without asking.
  getConfig.mockResolvedValue({ ...config, config_version: 9 })
  await show()
  await publish()
  expect(sent.mock.lastCall?.[1]).toMatchObject({ public_title: 'Intake!', config_version: 4 })
})

test('a form that was left while it was being published keeps no draft', async () => {
  const { clearDraft, publish: sent, unmount } = await openBuilder()
  let finish = (_answer: { config_version: number }) => {}
  sent.mockReturnValue(new Promise((resolve) => (finish = resolve)))
  await userEvent.type(title(), '!')
  await publish()
  // Leaves while the answer is still pending. The success that comes afterwards must still remove
  // the draft.
  unmount()
  finish({ config_version: 5 })
  await expect.poll(() => clearDraft).toHaveBeenCalledOnce()
})

test('a booking calendar that couldn’t be read isn’t called gone', async () => {
  const step = field('b', 'scheduling', { label: 'Visit' }) as ElementOf<'scheduling'>
  // The step names the calendar "line", but the list of lines can't be read, so nothing is known
  // about whether it still exists.
  const { lines } = await openBuilder({
    ...step,
    scheduling_config: { ...step.scheduling_config, calendar_line_id: 'line' },
  })
  await userEvent.click(screen.getByRole('group', { name: /^Booking calendar/ }))
  await screen.findByText(/This step’s calendar couldn’t be loaded/)
  // Now the list is read and is empty, so "line" is really missing and the other message is right.
  lines.mockResolvedValue([])
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(await screen.findByText('This calendar isn’t set up for booking any more. Choose another.')).toBeDefined()
})

test('a second booking calendar is refused, whether added or copied', async () => {
  // The section holds the calendar as its child, so duplicating the section would copy the
  // calendar with it.
  await openBuilder(field('s', 'section', { title: 'Visit', children: ['b'] }), field('b', 'scheduling'))
  await userEvent.click(screen.getByRole('button', { name: /^Booking calendar/ }))
  await screen.findByText('This form already has a booking calendar.')
  await userEvent.click(screen.getByRole('group', { name: 'Section: Visit' }))
  await userEvent.click(within(screen.getByRole('toolbar', { name: 'Visit: actions' })).getByText('Duplicate'))
  expect(screen.getAllByRole('group', { name: /^Booking calendar/ })).toHaveLength(1)
})

test('a form that another program damaged opens, so that it can be mended', async () => {
  // Covers a null element, a null choice, choices that aren't a list, a visibility that is a
  // number, a null rule, and a booking step without its config.
  const damaged = [
    null,
    { id: 'a', type: 'radio', label: 'Which?', options: [null, { value: 'a', label: 'A' }] },
    { id: 'b', type: 'select', options: 'none', visibility: 5 },
    { id: 'c', type: 'paragraph', visibility: { logic: 'AND', rules: [null] } },
    { id: 'd', type: 'scheduling', label: 'Visit' },
  ]
  await openBuilder(...(damaged as FormElement[]))
  const shown = screen.getAllByRole('group').map((block) => block.getAttribute('aria-label'))
  // Checks that two of the damaged questions are shown, and leaves open which other groups are on
  // the screen.
  expect(shown).toEqual(expect.arrayContaining(['One choice: Which?', 'Booking calendar: Visit']))
})

test('a preview that comes after the form was left opens no page in the browser', async () => {
  const { preview, openExternal, unmount } = await openBuilder()
  const made = Promise.resolve({ preview_url: 'https://forms.example/preview' })
  preview.mockReturnValue(made)
  await userEvent.click(screen.getByRole('radio', { name: 'Preview' }))
  const open = screen.getByRole('button', { name: 'Open in your browser' })
  await userEvent.click(open)
  // Shows first that the button does open a page, so that the unchanged count at the end means
  // something.
  await expect.poll(() => openExternal).toHaveBeenCalledOnce()
  let finish = (_answer: Awaited<typeof made>) => {}
  preview.mockReturnValue(new Promise((resolve) => (finish = resolve)))
  await userEvent.click(open)
  unmount()
  finish(await made)
  // A timer runs after the waiting promise callbacks, so a late call to `openExternal` would have
  // happened by now.
  await new Promise((resolve) => setTimeout(resolve))
  expect(openExternal).toHaveBeenCalledOnce()
})
