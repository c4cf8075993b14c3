import { escapeHtml, htmlPage } from '#standin/htmlPage.ts'
import { ok, type Routes } from '#standin/router.ts'
import { fullName, type World } from '#standin/world.ts'

import type { Demo, DemoAction, DemoField } from './demo.ts'

const STYLE = `
  main { max-width: 72rem; margin: 2.5rem auto 6rem; padding: 0 1.5rem; }
  .cards { columns: 21rem; margin-top: 1.5rem; }
  .card { margin-bottom: 1rem; break-inside: avoid; scroll-margin-top: 1rem; }
  form:has(label) + form, form + form:has(label) { padding-top: 0.9rem; border-top: 1px solid var(--line); }
  b { color: var(--ink); }
  [role='status'] { position: fixed; inset: auto 0 1.5rem; width: fit-content; margin: auto; padding: 0.7rem 1.1rem;
    border-radius: 10px; background: var(--ink); color: var(--surface); }
`

function fieldHtml({ name, label, value }: DemoField): string {
  // A string value makes a text input, a list makes a select.
  const control =
    typeof value === 'string'
      ? `<input name="${name}" value="${escapeHtml(value)}">`
      : `<select name="${name}">${value.map((one) => `<option value="${escapeHtml(one.value)}">${escapeHtml(one.label)}</option>`).join('')}</select>`
  return `<label>${escapeHtml(label)}${control}</label>`
}

function actionHtml(title: string, { label, fields = [] }: DemoAction): string {
  // The title and label identify the action in the address, while the field values travel in the
  // body. Titles must therefore differ between demos and labels within one, as the first match is
  // run.
  const target = new URLSearchParams({ demo: title, action: label })
  return `<form method="post" action="/?${escapeHtml(target.toString())}">
    ${fields.map(fieldHtml).join('')}<button>${escapeHtml(label)}</button></form>`
}

/**
 * Used for the card's id and for the redirect, so both agree: "This computer" gives
 * `This-computer`.
 */
const anchorOf = (title: string) => title.replaceAll(/\W+/g, '-')

function cardHtml({ title, actions, links }: Demo): string {
  const content = [
    ...(links?.() ?? []).map(
      ({ label, href }) => `<a href="${escapeHtml(href)}" target="_blank">${escapeHtml(label)}</a>`,
    ),
    ...(actions?.() ?? []).map((action) => actionHtml(title, action)),
  ]
  // A demo that only seeds records gets no card.
  return content.length > 0
    ? `<section class="card" id="${anchorOf(title)}"><h2>${escapeHtml(title)}</h2>${content.join('')}</section>`
    : ''
}

function loginsHtml({ records }: World): string {
  const logins = records.people.map((person) => {
    const roles = records.memberships
      .filter(({ sub }) => sub === person.sub)
      .map(({ role, practiceId }) => `${role} of ${records.practices.find(({ id }) => id === practiceId)?.name}`)
    const lines = [`${person.email} · ${person.password}`, roles.join(', ')].map(escapeHtml)
    return `<p><b>${escapeHtml(fullName(person))}</b><br>${lines.join('<br>')}</p>`
  })
  return `<section class="card"><h2>Demo logins</h2>${logins.join('')}</section>`
}

/** The page at the stand-in's root, from which a person plays the outside world. */
export function demoPageRoutes(world: World, demos: Demo[]): Routes {
  // One slot for all visitors of the page; a later action overwrites a sentence not yet shown.
  let outcome = ''

  async function play(query: URLSearchParams, values: Record<string, string>): Promise<string> {
    const demo = demos.find(({ title }) => title === query.get('demo'))
    // The actions are asked for anew, so a button from an old page can be gone. After "Go offline"
    // has run, its label reads "Go back online" and the old one finds nothing.
    const action = demo?.actions?.().find(({ label }) => label === query.get('action'))
    try {
      // The `await` keeps a rejected promise inside this `try`, so it becomes a sentence too.
      return action ? await action.run(values) : 'That can’t be done any more.'
    } catch (error) {
      return `That didn’t work (${error instanceof Error ? error.message : String(error)}). Has Dana signed in to Willow Counseling yet?`
    }
  }

  return {
    'GET /': () => {
      const body = `<main><h1>Kivo’s outside world</h1>
        <p>This stand-in plays the service, the clients and the carriers. Everything here is fictional.</p>
        <div class="cards">${loginsHtml(world)}${demos.map(cardHtml).join('')}</div>
        ${outcome && `<p role="status">${escapeHtml(outcome)}</p>`}</main>`
      // Cleared once it is in the body, so a reload doesn't show it again.
      outcome = ''
      return ok(htmlPage('Kivo stand-in', body, STYLE))
    },
    'POST /': async ({ query, bytes }) => {
      outcome = await play(query, Object.fromEntries(new URLSearchParams(bytes.toString('utf8'))))
      // With 303 the browser follows up with a GET, so reloading doesn't repeat the action.
      return { status: 303, headers: { Location: `/#${anchorOf(query.get('demo') ?? '')}` } }
    },
  }
}
