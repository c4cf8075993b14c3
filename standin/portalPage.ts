type Step = 'sign-in' | 'second-factor' | 'practice' | 'done' | 'refused' | 'expired' | 'forgot'

interface PortalPage {
  step: Step
  /** What the person has given so far, carried along as hidden fields. */
  fields?: URLSearchParams
  problem?: string
  practices?: { id: string; name: string }[]
}

const CLOSING: Partial<Record<Step, [title: string, text: string]>> = {
  done: ['You’re signed in', 'Go back to Kivo. You can close this page.'],
  refused: ['Sign-in refused', 'Kivo wasn’t signed in. You can close this page.'],
  expired: ['This sign-in has expired', 'Start again from Kivo.'],
  forgot: ['Reset your password', 'The demo practice has no e-mail. Its password stays as it was.'],
}

/** The sign-in portal as a person sees it in the browser. */
export function portalPage({ step, fields = new URLSearchParams(), problem = '', practices = [] }: PortalPage): string {
  const closing = CLOSING[step]
  const carried = [...fields].filter(([name]) => !(step === 'sign-in' && /^(email|password)$/.test(name)))
  const hidden = carried
    .map(([name, value]) => `<input type="hidden" name="${escape(name)}" value="${escape(value)}">`)
    .join('')
  const body = closing
    ? `<h1>${closing[0]}</h1><p>${closing[1]}</p>`
    : `<h1>${step === 'practice' ? 'Choose a practice' : 'Sign in to Kivo'}</h1>
      ${fields.get('user_code') ? `<p>Code <strong>${escape(fields.get('user_code') ?? '')}</strong></p>` : ''}
      ${problem ? `<p role="alert">${escape(problem)}</p>` : ''}
      <form method="post" action="/portal/">${hidden}${inputsOf(step, fields, practices)}</form>`
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Kivo sign-in</title><style>
    :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
    main { max-width: 22rem; margin: 15vh auto; padding: 0 1rem; }
    label, button { display: block; width: 100%; margin-top: 1rem; box-sizing: border-box; }
    input { width: 100%; box-sizing: border-box; padding: 0.6rem; font: inherit; }
    button { padding: 0.7rem; font: inherit; cursor: pointer; }
    [role='alert'] { color: #b3261e; }
  </style></head><body><main>${body}</main></body></html>`
}

function inputsOf(step: Step, fields: URLSearchParams, practices: { id: string; name: string }[]): string {
  if (step === 'practice')
    return [...practices, { id: 'later', name: 'Choose in Kivo' }]
      .map(({ id, name }) => `<button name="practice" value="${escape(id)}">${escape(name)}</button>`)
      .join('')
  if (step === 'second-factor')
    return `<label>Code from your phone (123456 here)<input name="second_factor" inputmode="numeric" autofocus></label>
      <button>Continue</button>`
  const email = escape(fields.get('email') ?? '')
  return `<label>Email<input name="email" type="email" value="${email}" autofocus></label>
    <label>Password<input name="password" type="password"></label>
    <button>Sign in</button><button name="refuse" value="1">Refuse</button>`
}

function escape(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
}
