import { readFileSync } from 'node:fs'

import { formatPhone } from '#shared/clients/phone.ts'
import { CLIENTS, STRANGER } from '#standin/demo/demoPractice.ts'
import { escapeHtml, htmlPage } from '#standin/htmlPage.ts'
import { lineRecords } from '#standin/lines.ts'
import type { World } from '#standin/world.ts'

const STYLE = `
  main { max-width: 24rem; margin: 8vh auto; }
  .buttons { display: flex; gap: 0.5rem; }
  .buttons button { flex: 1; }
  #status { color: var(--ink); font-size: 1.15rem; font-weight: 600; }
  #hangup { background: #b4462e; color: white; }
`

const options = (choices: [value: string, label: string][], chosen?: string) =>
  choices
    .map(([value, label]) => {
      const selected = value === chosen ? ' selected' : ''
      return `<option value="${escapeHtml(value)}"${selected}>${escapeHtml(label)}</option>`
    })
    .join('')

/** An outside phone. The query may name its `number`, and the pitch of its `tone` so that tests can tell callers apart. */
export function phonePage(world: World, switchUrl: string, query: URLSearchParams): string {
  const number = query.get('number') ?? CLIENTS.maya.phone
  const callers = new Map([
    [number, formatPhone(number)],
    ...Object.values(CLIENTS).map(({ name, phone }) => [phone, `${name} · ${formatPhone(phone)}`] as const),
    [STRANGER, `Someone new · ${formatPhone(STRANGER)}`],
    ['', 'Number withheld'],
  ])
  const lines = lineRecords(world).map((line): [string, string] => [
    line.number,
    `${line.displayName} · ${formatPhone(line.number)}`,
  ])
  const voices: [string, string][] = [
    [query.get('tone') ?? '440', 'A steady tone'],
    ['microphone', 'The microphone (wear headphones)'],
  ]
  const script = readFileSync(new URL('./phoneScript.js', import.meta.url), 'utf8')

  return htmlPage(
    'An outside phone',
    `<main class="card" data-switch="${escapeHtml(switchUrl)}">
      <header>
        <h1>An outside phone</h1>
        <p>Call the practice from here. Whatever Kivo dials rings here too, 911 included: no call leaves this computer.</p>
      </header>
      <label>You are<select id="number">${options([...callers], number)}</select></label>
      <label>Line<select id="line">${options(lines)}</select></label>
      <label>Your voice<select id="voice">${options(voices)}</select></label>
      <div role="status"><p id="status">Connecting…</p><p id="hearing"></p><p id="digits"></p></div>
      <div class="buttons">
        <button id="call" class="main" hidden>Call</button>
        <button id="answer" class="main" hidden>Answer</button>
        <button id="hangup" hidden>Hang up</button>
      </div>
      <audio autoplay></audio>
    </main>
    <script type="module">${script}</script>`,
    STYLE,
  )
}
