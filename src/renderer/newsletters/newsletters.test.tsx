/*
 * Tests the newsletter area: addresses read back from paths, grouping and template names, the
 * checks on list settings, and hooks whose answers arrive late. The bridge to the app is played by
 * playKivo with just the calls a test needs. Several tests hold a promise open and settle it by
 * hand, which lets them type, unmount or switch practice while a call is still under way.
 */
import { fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import type { ListFields, ListSaved, MailingList } from '#shared/email/mailingLists.ts'
import type { NewsletterCreated, NewsletterSummary, NewsletterTemplate } from '#shared/newsletters/newsletters.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { draftPath, importPathFor, listPath, newNewsletterPath, newslettersView } from './addresses.ts'
import { ListSettings } from './lists/ListSettings.tsx'
import { listSettingsProblems } from './lists/listSettingsProblems.ts'
import { formatInZone, groupNewsletters } from './page/newsletterRows.ts'
import { useStartDraft } from './start/useStartDraft.ts'
import { keepBothName, templateNameClash, useTemplates } from './start/useTemplates.ts'
import { useNewsletterDesigns, useNewslettersEnabled, useNewslettersList } from './useNewsletters.ts'

// Data kept between renders would leak from one test into the next without this reset, and so
// would stubbed globals.
afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

// Pairs a path with the fields it should be read back as. Ids that are empty or 201 characters
// long are dropped from the preselection, a design with a space in it is ignored, and an extra
// path segment leaves no view.
test.each([
  [newNewsletterPath(['a', 'b'], 'd'), { view: 'new', preselect: ['a', 'b'], design: 'd' }],
  [newNewsletterPath(['', 'x'.repeat(201)], 'no good'), { view: 'new', preselect: [], design: undefined }],
  [importPathFor(['a']), { view: 'import', preselect: ['a'] }],
  [`${draftPath('n')}?focus=images`, { view: 'draft', draft: 'n', focusImages: true }],
  [`${draftPath('n')}/extra`, { tab: 'newsletters', view: undefined }],
  ['/forms/newsletters/import/extra', { tab: 'newsletters', view: undefined }],
  [draftPath('a b'), { tab: 'newsletters', view: undefined }],
  [`${listPath('l')}/settings`, { tab: 'lists', listSub: 'l/settings' }],
  ['/forms/newsletters?scheduled=n', { view: undefined, scheduled: 'n' }],
])('%s is read back', (path, view) => {
  const [place = '', search = ''] = path.split('?')
  const below = decodeURIComponent(place.replace('/forms/newsletters', ''))
  // The two undefined defaults are needed because toMatchObject wants an expected key to be
  // present, even when its value is undefined.
  expect({ view: undefined, design: undefined, ...newslettersView(below, search) }).toMatchObject(view)
})

test('newsletters stand in groups, by time and then id, and an unknown time zone is UTC', () => {
  // One time serves as both the sending and the updating time, so a row can be used in either
  // group.
  const row = (id: string, status: string, time: string | null) =>
    ({ id, status, send_at: time, updated_at: time }) as NewsletterSummary
  // The rows are out of order on purpose. 'b' stands before 'a' at the same time, so the id has to
  // decide; 'held' has no time and comes last in its group; the canceled one appears in no group.
  const rows = [
    row('held', 'held', null),
    row('b', 'scheduled', '2026-03-03T17:05:00Z'),
    row('a', 'scheduled', '2026-03-03T17:05:00Z'),
    row('old', 'draft', '2026-01-01T00:00:00Z'),
    row('new', 'draft', '2026-02-01T00:00:00Z'),
    row('gone', 'canceled', null),
  ]
  expect(groupNewsletters(rows).map((group) => group.rows.map(({ id }) => id))).toEqual([
    ['a', 'b', 'held'],
    ['new', 'old'],
  ])
  // 17:05 in UTC stays 5:05 pm for the unknown zone. New York is five hours behind on that day,
  // which gives 12:05 pm.
  expect(['Mars/Olympus', 'America/New_York'].map((zone) => formatInZone('2026-03-03T17:05:00Z', zone))).toEqual([
    'Tue, Mar 3, 5:05 pm',
    'Tue, Mar 3, 12:05 pm EST',
  ])
})

test('a second template of a name gets the next free number, within the length', () => {
  const named = (...names: string[]) => names.map((name) => ({ id: name, name }) as NewsletterTemplate)
  // The second name differs in case and has a double space, yet it must still count as taking the
  // number 2, so the next free one is 3.
  const taken = named('Monthly news', 'monthly  news 2')
  expect(templateNameClash(taken, ' monthly news')?.id).toBe('Monthly news')
  expect(templateNameClash(taken, 'Monthly news', 'Monthly news')).toBeUndefined()
  expect(keepBothName(taken, 'Monthly news')).toBe('Monthly news 3')
  // Sixty emoji are cut to 58 to make room for the space and the number, 60 characters in all.
  // Each emoji is two units in a JavaScript string, so a cut by string length would give another
  // result.
  expect(keepBothName([], '😀'.repeat(60))).toBe(`${'😀'.repeat(58)} 2`)
})

/**
 * Valid as it stands, with confirmation required, so a test can change one field and be sure that
 * any problem comes from that change.
 */
const LIST: MailingList = {
  list_id: 'l',
  name: 'News',
  description: null,
  confirm_required: true,
  confirm_subject: 'Please confirm',
  confirm_body: 'Hi',
  confirmed_message: '',
  notify: 'off',
  counts: { subscribed: 0, pending: 0, unsubscribed: 0 },
  new_count: 0,
  created_at: null,
  updated_at: null,
}

test.each([
  [{ confirm_subject: 'Hi {first_name}' }, { confirm_subject: expect.stringContaining('Names can’t go') }],
  [{ confirm_subject: 'On {date}' }, { confirm_subject: expect.stringContaining('Remove {date}.') }],
  [{ confirm_subject: ' ', confirm_required: false }, {}],
  [{ confirm_body: ' ' }, { confirm_body: 'Add a message.' }],
  [{ confirmed_message: '{first_name}' }, { confirmed_message: expect.stringContaining('{list} and {practice}') }],
])('the settings %o have the problems %o', (change, problems) => {
  // The whole result is compared, so a problem reported for an untouched field fails the test too.
  expect(listSettingsProblems({ ...LIST, ...change })).toEqual(problems)
})

test('what is typed while a list’s settings are saved stays, and never holds back the switch', async () => {
  const sent: Partial<ListFields>[] = []
  // Replaced by the resolve function of the latest update, which lets the test decide when a save
  // ends.
  let answer = (_result: ListSaved) => {}
  playKivo({
    mailingLists: {
      list: async () => ({ available: true, lists: [LIST] }),
      update: (_id, patch) => {
        sent.push(patch)
        return new Promise((resolve) => (answer = resolve))
      },
    },
  })
  // Receives the state setter of the component below, so the test can pass in a changed list from
  // outside, as a reload would.
  let change = (_list: MailingList) => {}
  function Held() {
    const [list, setList] = useState(LIST)
    change = setList
    return <ListSettings list={list} />
  }
  render(<Held />, { wrapper: KivoThemeProvider })
  const subject = screen.getByLabelText('Subject')
  fireEvent.change(subject, { target: { value: 'First' } })
  await userEvent.click(screen.getByRole('button', { name: 'Save' }))
  // Typed while the first save is still open. This is the text that must outlive the answer.
  fireEvent.change(subject, { target: { value: 'Second' } })
  // The stored list has the subject that was sent and a message changed by someone else. The form
  // should take over the message but keep 'Second' in the subject.
  const stored = { ...LIST, confirm_subject: 'First', confirm_body: 'A colleague’s' }
  answer({ ok: true, list: stored, warnings: [] })
  change(stored)
  await waitFor(() => expect(screen.getByLabelText('Message')).toHaveProperty('value', 'A colleague’s'))
  await userEvent.click(await screen.findByRole('button', { name: 'Save' }))
  expect(subject).toHaveProperty('value', 'Second')
  // Both saves hold the subject alone. Had the second one sent the message as well, an untouched
  // field would be written back.
  expect(sent).toEqual([{ confirm_subject: 'First' }, { confirm_subject: 'Second' }])

  answer({ ok: true, list: { ...stored, confirm_subject: 'Second' }, warnings: [] })
  const asks = screen.getByRole('switch', { name: 'Ask people to confirm' })
  await waitFor(() => expect(asks).toHaveProperty('disabled', false))
  // This subject can't be saved, as names aren't allowed in it. The switch must still go through,
  // and its patch must hold nothing but the switch.
  fireEvent.change(subject, { target: { value: 'Hi {first_name}' } })
  await userEvent.click(asks)
  // The wrong text is hidden by now.
  expect(sent.at(-1)).toEqual({ confirm_required: false })
})

test('a page whose newsletters were turned off says so instead of waiting for their list', async () => {
  playKivo({
    mailingLists: { newsletterState: async () => ({ enabled: true }) },
    newsletters: { list: async () => ({ enabled: false }) },
  })
  // The two calls disagree: the state says enabled, the list says not. The first hook has to
  // follow once the second one has read the list.
  const { result } = renderHook(() => useNewslettersEnabled(true).data)
  await waitFor(() => expect(result.current).toEqual({ enabled: true }))
  renderHook(() => useNewslettersList())
  await waitFor(() => expect(result.current).toEqual({ enabled: false }))
})

test('a newsletter that is made after its page was left opens nothing', async () => {
  let answer = (_made: NewsletterCreated) => {}
  playKivo({
    newsletters: {
      list: async () => ({ enabled: false }),
      createDraft: () => new Promise((resolve) => (answer = resolve)),
    },
  })
  const onNavigate = vi.fn<(path: string) => void>()
  const { result, unmount } = renderHook(() => useStartDraft([], onNavigate), { wrapper: KivoThemeProvider })
  // Kept as a promise and not awaited here, because the page has to be left before the answer
  // comes.
  const started = result.current.attempt({ type: 'blank' }, '')
  unmount()
  answer({ ok: true, newsletterId: 'n', name: 'News' })
  // The attempt still counts as a success, since the newsletter was made. Only the navigation is
  // left out.
  expect(await started).toBe(true)
  expect(onNavigate).not.toHaveBeenCalled()
})

test('a practice switch leaves no list, newsletter, design or template behind, even when answers come late', async () => {
  const late: (() => void)[] = []
  let practice = 'willow'
  const answersLate =
    <Answer,>(answerOf: (name: string) => Answer) =>
    () => {
      // The practice is read when the call is made, not when it is answered. A call from before
      // the switch therefore still answers with 'willow' after it.
      const answer = answerOf(practice)
      return new Promise<Answer>((resolve) => late.push(() => resolve(answer)))
    }
  const availability = { available: true, reasons: [] }
  playKivo({
    mailingLists: { list: answersLate((name) => ({ available: true, lists: [{ ...LIST, name }] })) },
    newsletters: {
      list: answersLate((timeZone) => ({ enabled: true, newsletters: [], availability, timeZone })),
      designs: answersLate((name) => ({
        ok: true,
        word_set: 'general',
        designs: [{ design_id: 'd', name, offer: false, word_set: 'general', thumbnail_html: '' }],
      })),
      templates: answersLate((name) => ({
        ok: true,
        templates: [{ id: 't', name, origin: 'my_template', spec: null, version: 1, updated_at: null }],
      })),
    },
  })
  // Collects what every render showed, so old data that appears for a single render and is then
  // replaced fails the test as well.
  const drawn: string[] = []
  function useAll() {
    const all = [useMailingLists().lists, useNewslettersList().data, useNewsletterDesigns().data, useTemplates().data]
    drawn.push(JSON.stringify(all))
  }
  // The first four calls are left unanswered when the hooks unmount. The reset and the new
  // practice then come before the second mount, which must ask again and not wait for the old
  // calls.
  renderHook(useAll).unmount()
  resetPage()
  practice = 'harbor'
  renderHook(useAll)
  // Four hooks for two practices make eight calls. They are answered in the order they were made,
  // so the old practice's answers arrive first.
  expect(late).toHaveLength(8)
  for (const answer of late) answer()
  // One match for each hook; for the newsletters the name travels in the time zone field.
  await waitFor(() => expect(drawn.at(-1)?.match(/harbor/g)).toHaveLength(4))
  expect(drawn.join('')).not.toContain('willow')
})
