// What a client sees behind a send's private link and a packet's public one.
import { escapeHtml, htmlPage } from '#standin/htmlPage.ts'
import { refuse, type Answer, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { formPage, liveFormPage, receiveSubmission } from './clientPage/clientPage.ts'
import { hostedForms, practiceOf, publishedForm } from './formRecords.ts'
import { bundles } from './packets.ts'
import { assignments, intakePath, packetFactsOf, progressOf } from './sends.ts'

/**
 * A form without an href has already been handed in, so it is listed as done and gets no link.
 * Names and paths are escaped because they end up inside markup.
 */
function formsPage(title: string, note: string | null, forms: { name: string; href: string | null }[]): Answer {
  const lines = forms.map(({ name, href }) =>
    href ? `<li><a href="${escapeHtml(href)}">${escapeHtml(name)}</a></li>` : `<li>${escapeHtml(name)} (done)</li>`,
  )
  const body = `<main class="card"><h1>${escapeHtml(title)}</h1><p>${escapeHtml(note ?? '')}</p><ol>${lines.join('')}</ol></main>`
  return { status: 200, body: htmlPage(title, body, 'main { max-width: 28rem; margin: 3rem auto; }') }
}

export function intakePageRoutes(world: World): Routes {
  // Finds the send that a link opens. The token must match, the send must not have ended, and its
  // deadline must lie ahead; a deadline equal to the current time already counts as past. When a
  // form id is given, that form must also be one of the send's items, so a link opens no forms
  // from outside its send.
  const openSend = (token?: string, formId?: string) =>
    assignments(world).find(
      ({ access_token, ended, deadline_at, items }) =>
        access_token === token &&
        !ended &&
        Date.parse(deadline_at) > world.now() &&
        (!formId || items.some(({ form_id }) => form_id === formId)),
    )

  return {
    'GET /intake/:token': ({ params }) => {
      const send = openSend(params.token)
      if (!send) return formPage(null)
      const forms = progressOf(world, send).items.map(({ form_id, form_name, submitted_at }) => ({
        name: form_name,
        href: submitted_at ? null : `${intakePath(send)}/${form_id}`,
      }))
      return formsPage(send.bundle_name, `For ${send.recipient_name}`, forms)
    },
    'GET /intake/:token/:form': ({ path, params: { token, form: formId = '' } }) => {
      // Being part of the send isn't enough: the form must also be published at the moment the
      // client opens it.
      const form = openSend(token, formId) && publishedForm(world, formId)
      return form ? liveFormPage(world, form, path) : formPage(null)
    },
    'POST /intake/:token/:form': ({ body, query, params: { token, form: formId = '' } }) => {
      const send = openSend(token, formId)
      if (!send) return refuse(404, 'FORM_NOT_FOUND')
      // A function rather than a value, so that progress is read when it runs and a submission
      // stored by then counts as done. It picks the first unanswered form in the send's order: a
      // client who did form 2 first is led back to form 1. With none left, there is no continue
      // action.
      const receipt = () => {
        const next = progressOf(world, send).items.find(({ submitted_at }) => !submitted_at)
        return next ? { continueAction: { label: 'Next form', href: `${intakePath(send)}/${next.form_id}` } } : {}
      }
      return receiveSubmission(world, formId, body, receipt, {
        packet: packetFactsOf(send, formId),
        shown: query.get('shown'),
      })
    },
    'GET /packet/:slug': ({ params }) => {
      const bundle = bundles(world).find(({ bundle_slug, enabled }) => enabled && bundle_slug === params.slug)
      if (!bundle) return formPage(null)
      const practice = practiceOf(world, bundle.practiceId)?.slug
      // An item whose form can't be found gives an empty list, which `flatMap` drops, so the page
      // still shows the others in packet order.
      const forms = bundle.items
        .flatMap((item) => hostedForms(world).find(({ form_id }) => form_id === item.form_id) ?? [])
        .map(({ name, form_slug }) => ({ name, href: `/f/${practice}/${form_slug}` }))
      return formsPage(bundle.name, bundle.description, forms)
    },
  }
}
