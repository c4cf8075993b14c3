/*
 * Turns one step of the sign-in into a complete HTML page, returned as a string. Steps that have a
 * closing text show only that; the others show a form that posts back to /portal/. The page keeps
 * no state of its own: what was given earlier travels as hidden inputs, so each post brings the
 * old fields along with the new ones. The sign-in step can also show one small form per demo
 * person, which posts the same hidden fields with that person's email and password.
 */
import { escapeHtml, htmlPage } from './htmlPage.ts'
import { fullName, type Person } from './world.ts'

type Step = 'sign-in' | 'second-factor' | 'practice' | 'done' | 'refused' | 'expired' | 'forgot' | 'enrolled'

interface PortalPage {
  step: Step
  /** What the person has given so far, carried along as hidden fields. */
  fields?: URLSearchParams
  problem?: string
  practices?: { id: string; name: string }[]
  /** Offered as one-click logins. */
  people?: Person[]
}

/**
 * A step listed here gets no form at all. Both strings go into the HTML unescaped, so they must
 * stay fixed texts without markup.
 */
const CLOSING: Partial<Record<Step, [title: string, text: string]>> = {
  done: ['You’re signed in', 'Go back to Kivo. You can close this page.'],
  enrolled: ['Two-step sign-in is on', 'Your code here is always 123456. Go back to Kivo.'],
  refused: ['Sign-in refused', 'Kivo wasn’t signed in. You can close this page.'],
  expired: ['This sign-in has expired', 'Start again from Kivo.'],
  forgot: ['Reset your password', 'The demo practice has no e-mail. Its password stays as it was.'],
}

const STYLE = `
  main { max-width: 24rem; margin: 8vh auto; }
  h2 { padding-top: 0.9rem; border-top: 1px solid var(--line); }
`

/** The sign-in portal as a person sees it in the browser. */
export function portalPage({
  step,
  fields = new URLSearchParams(),
  problem = '',
  practices = [],
  people = [],
}: PortalPage): string {
  const closing = CLOSING[step]
  // The sign-in form has its own email and password inputs, so carrying the old values as well
  // would post both names twice. Later steps have no such inputs and must keep them: at
  // second-factor, email and password both become hidden inputs.
  const carried = [...fields].filter(([name]) => !(step === 'sign-in' && /^(email|password)$/.test(name)))
  const hidden = carried
    .map(([name, value]) => `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(value)}">`)
    .join('')
  const body = closing
    ? `<h1>${closing[0]}</h1><p>${closing[1]}</p>`
    : `<h1>${step === 'practice' ? 'Choose a practice' : 'Sign in to Kivo'}</h1>
      ${fields.get('user_code') ? `<p>Code <strong>${escapeHtml(fields.get('user_code') ?? '')}</strong></p>` : ''}
      ${problem ? `<p role="alert">${escapeHtml(problem)}</p>` : ''}
      <form method="post" action="/portal/">${hidden}${inputsOf(step, fields, practices)}</form>
      ${step === 'sign-in' ? demoLogins(people, hidden) : ''}`
  return htmlPage('Kivo sign-in', `<main class="card">${body}</main>`, STYLE)
}

function inputsOf(step: Step, fields: URLSearchParams, practices: { id: string; name: string }[]): string {
  // The pressed button sends its id as "practice". The extra choice sends "later", and it is there
  // even when the list of practices is empty.
  if (step === 'practice')
    return [...practices, { id: 'later', name: 'Choose in Kivo' }]
      .map(({ id, name }) => `<button name="practice" value="${escapeHtml(id)}">${escapeHtml(name)}</button>`)
      .join('')
  if (step === 'second-factor')
    return `<label>Code from your phone (123456 here)<input name="second_factor" inputmode="numeric" autofocus></label>
      <button class="main">Continue</button>`
  // After a failed attempt the email is filled in again, while the password must be typed anew.
  // Sign in stands before Refuse because the Enter key presses the first submit button of a form.
  const email = escapeHtml(fields.get('email') ?? '')
  return `<label>Email<input name="email" type="email" value="${email}" autofocus></label>
    <label>Password<input name="password" type="password"></label>
    <button class="main">Sign in</button><button name="refuse" value="1">Refuse</button>`
}

function demoLogins(people: Person[], hidden: string): string {
  const logins = people.map(
    (person) => `<form method="post" action="/portal/">${hidden}
      <input type="hidden" name="email" value="${escapeHtml(person.email)}">
      <button name="password" value="${escapeHtml(person.password)}">${escapeHtml(fullName(person))}</button></form>`,
  )
  return `<h2>Or use a demo login</h2>${logins.join('')}`
}
