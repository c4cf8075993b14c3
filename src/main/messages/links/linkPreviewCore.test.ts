/*
 * Fetches link previews from a real HTTPS server on this machine, reached through made-up host
 * names and a lookup that the test controls. The server notes each path it is asked for, so a case
 * can tell a link that was never fetched from one that was fetched and rejected. The practice's
 * switch is tested with a clock moved by hand, and the address check and the page parser are
 * called directly.
 */
import { once } from 'node:events'
import type { ServerResponse } from 'node:http'
import { createServer, type Server } from 'node:https'
import type { AddressInfo } from 'node:net'

import { generate } from 'selfsigned'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

import { createLinkPreviews, type LinkPreviewDeps } from './linkPreviewCore.ts'
import { parsePreview } from './parsePreview.ts'
import { isPrivateAddress, publicLookup } from './publicLookup.ts'

/**
 * The certificate is made for these names, so a host that isn't listed here fails the TLS check.
 */
const HOSTS = ['news.example', 'short.example', 'inside.example', 'rebind.example']
/** Both addresses reach the test's server, but only the first passes for public. */
const [PUBLIC, PRIVATE] = ['127.0.0.1', '127.0.0.2']

const send = (type: string, body: string | Buffer) => (response: ServerResponse) =>
  response.writeHead(200, { 'Content-Type': type }).end(body)
const page = (image: string) => send('text/html', `<title>Sleep</title><meta property="og:image" content="${image}">`)
const redirect = (location: string) => (response: ServerResponse) => response.writeHead(302, { location }).end()
/**
 * Looked up by path and query together. "/endless" never ends its response, so its card can only
 * come from a reader that stops at its byte limit. A path that isn't listed is noted but gets no
 * answer.
 */
const PATHS: Record<string, (response: ServerResponse) => unknown> = {
  '/sleep': page('/picture'),
  '/picture': send('image/png; x=1', 'png'),
  '/with-large': page('/large'),
  '/large': send('image/png', Buffer.alloc(1024 * 1024)),
  '/with-svg': page('/svg'),
  '/svg': send('image/svg+xml', '<svg/>'),
  '/with-private': page('https://inside.example/picture'),
  '/endless': (response) => response.writeHead(200, { 'Content-Type': 'text/html' }).write(`<title>Sleep<`.padEnd(6e5)),
  '/pdf': send('application/pdf', '<title>Sleep</title>'),
  '/to-news': redirect('https://news.example/sleep'),
  '/to-private': redirect('https://inside.example/sleep'),
  '/to-secret': redirect('/sleep?token=1'),
  '/to-self': redirect('/sleep'),
  '/loop': redirect('/loop'),
}

let server: Server
let ca: string
let requests: string[] = []

beforeAll(async () => {
  const altNames = HOSTS.map((value) => ({ type: 2 as const, value }))
  const pems = await generate(undefined, { keyType: 'ec', extensions: [{ name: 'subjectAltName', altNames }] })
  // The certificate is self-signed, so it also serves as the authority that the client is told to
  // accept.
  ca = pems.cert
  server = createServer({ key: pems.private, cert: ca }, ({ url = '' }, response) => {
    requests.push(url)
    PATHS[url]?.(response)
  })
  // Port 0 lets the system pick a free one. Listening on all IPv4 addresses means that a fetch
  // from the private address would arrive and be counted.
  await once(server.listen(0, '0.0.0.0'), 'listening')
})
afterAll(() => {
  // close() alone waits for open connections, and "/endless" never finishes its own.
  server.close().closeAllConnections()
})

/**
 * Starts with an empty request log and a new service, so nothing cached carries over between
 * cases.
 */
function previews(more: Partial<LinkPreviewDeps> = {}) {
  requests = []
  // The first lookup of rebind.example gives the public address and later ones the private
  // address, so its redirect to itself must be stopped at the second lookup.
  const rebinding = [PUBLIC, PRIVATE]
  const addressOf = (host: string) =>
    host === 'rebind.example' ? (rebinding.shift() ?? PRIVATE) : host === 'inside.example' ? PRIVATE : PUBLIC
  const lookup = publicLookup(
    async (host) => [{ address: addressOf(host), family: 4 }],
    (address) => address !== PUBLIC,
  )
  return createLinkPreviews({
    domain: 'kivo.example',
    connection: { lookup, ca, port: (server.address() as AddressInfo).port },
    // Without settings, previews are on.
    readSettings: async () => null,
    openExternal: async () => 'blocked',
    now: Date.now,
    info: () => {},
    ...more,
  })
}

// asked counts redirects, pages and pictures: "/to-news" takes one of each, so 3. "/loop" takes
// the first request and three redirects, so 4. "/with-large" fetches its picture but shows none,
// while "/with-private" never asks for it.
test.each([
  {
    link: 'short.example/to-news',
    card: { title: 'Sleep', host: 'news.example', via: 'short.example', image: 'data:image/png;base64,cG5n' },
    asked: 3,
  },
  { link: 'news.example/with-large', card: { title: 'Sleep', image: null, via: null }, asked: 2 },
  { link: 'news.example/with-svg', card: { image: null }, asked: 2 },
  { link: 'news.example/with-private', card: { image: null }, asked: 1 },
  { link: 'news.example/endless', card: { title: 'Sleep' }, asked: 1 },
  { link: 'news.example/pdf', card: null, asked: 1 },
  { link: 'inside.example/sleep', card: null, asked: 0 },
  { link: 'short.example/to-private', card: null, asked: 1 },
  { link: 'short.example/to-secret', card: null, asked: 1 },
  { link: 'rebind.example/to-self', card: null, asked: 1 },
  { link: 'short.example/loop', card: null, asked: 4 },
])('$link takes $asked requests, however often it is asked for', async ({ link, card, asked }) => {
  const { preview } = previews()
  // Two calls at once and one afterwards must share a single fetch, also when the result is null.
  const [first] = await Promise.all([preview(`https://${link}`), preview(`https://${link}`)])
  await preview(`https://${link}`)
  expect({ card: first, asked: requests.length }).toMatchObject({ card, asked })
})

test('previews that the practice turned off stay off, also when the settings can no longer be read', async () => {
  let time = 0
  const readSettings = vi.fn<LinkPreviewDeps['readSettings']>().mockRejectedValue(new Error('offline'))
  const { preview, setLinkPreviewSwitch } = previews({ readSettings, now: () => time })
  setLinkPreviewSwitch(false)
  expect(await preview('https://news.example/sleep')).toBeNull()
  // After five minutes the settings still can't be read, so the last known "off" has to hold, and
  // no request may leave.
  time += 5 * 60_000
  expect([await preview('https://news.example/sleep'), requests]).toEqual([null, []])
  // The clock doesn't move before the next call, so a failed read must not put off the next one,
  // and the earlier null must not be kept as the link's card.
  readSettings.mockResolvedValue({ link_previews: { enabled: true } })
  expect(await preview('https://news.example/sleep')).toMatchObject({ title: 'Sleep' })
})

test('private addresses are recognised in every spelling', () => {
  const inside = ['10.0.0.5', '100.127.0.1', '169.254.169.254', '198.19.0.1', '255.255.255.255', '::', 'FD00::1']
  const rare = ['0:0:0:0:0:0:0:1', '64:ff9b::a00:5', '64:ff9b:1::a00:5', '2002:a00:5::1', 'fec0::1']
  const mapped = ['::ffff:192.168.1.1', '::ffff:7f00:1']
  const outside = ['93.184.216.34', '172.32.0.1', '2606:2800::1', '::ffff:93.184.216.34']
  // What is left must be exactly the public ones, in order, so a failure shows which address was
  // misjudged.
  expect([...inside, ...rare, ...mapped, ...outside].filter((address) => !isPrivateAddress(address))).toEqual(outside)
})

test('a page is read by its first tags, with entities decoded once', () => {
  const html = `<TITLE>Ignored</TITLE><meta content='A > B &amp;amp; &#0; &#x1F33F;' property='OG:title'/>
    <meta property="og:title" content="Second"><meta name="description" content="${'word '.repeat(50)}">
    <meta name="twitter:image" content="../a.png?x=1&amp;y=2">`
  // The first og:title wins, and the > inside its quotes doesn't end the tag. &amp;amp; loses one
  // layer only, and &#0; stays as written. The 250-character description is cut to 199 and an
  // ellipsis. From /a/b, ../a.png leads to /a.png.
  expect(parsePreview(html, 'https://www.news.example/a/b')).toEqual({
    host: 'news.example',
    title: 'A > B &amp; &#0; 🌿',
    description: `${'word '.repeat(40).slice(0, 199)}…`,
    siteName: null,
    imageUrl: 'https://www.news.example/a.png?x=1&y=2',
  })
})
