/*
 * Keeps each practice's approved websites and ties form embedding to them. An administrator adds a
 * domain, a form is then given origins whose hosts are on that list, and a snippet is issued for
 * one of those origins. The list is consulted when origins are saved; the snippet route looks at
 * the form's own origins.
 */
import { randomUUID } from 'node:crypto'

import { recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, type World } from '#standin/world.ts'

import { ofForm } from './formRecords.ts'

interface Website {
  domain_id: string
  normalized_domain: string
  is_primary: boolean
}

/**
 * A missing list is put into the record before it is returned, so a push lands in the stored array
 * and not in a throwaway one.
 */
export const websitesOf = (world: World, practiceId: string) =>
  (world.feature<Record<string, Website[]>>('websites', () => ({}))[practiceId] ??= [])

/** The practice's approved websites, and embedding forms in them. */
export function formWebsiteRoutes(world: World): Routes {
  const isApproved = (practiceId: string, host: string) =>
    websitesOf(world, practiceId).some(({ normalized_domain }) => normalized_domain === host.replace(/^www\./, ''))

  return {
    'GET /settings/domains': signedIn(world, (_request, { practiceId }) =>
      ok({ domains: websitesOf(world, practiceId) }),
    ),
    'POST /settings/domains': adminsOnly(world, ({ body }, { practiceId }) => {
      const domain = textOf(recordOf(body).domain).replace(/^www\./, '')
      if (isApproved(practiceId, domain)) return refuse(409, 'DOMAIN_EXISTS')
      const websites = websitesOf(world, practiceId)
      // The length is read before the push, so the first website becomes the primary one.
      websites.push({ domain_id: randomUUID(), normalized_domain: domain, is_primary: websites.length === 0 })
      return ok()
    }),
    'PUT /forms/:id/origins': ofForm(world, (form, { body }) => {
      const origins = textsIn(recordOf(body).origins)
      // An origin must equal its own parsed form, without path or trailing slash. canParse goes
      // first because new URL throws on malformed text.
      if (!origins.every((one) => URL.canParse(one) && new URL(one).origin === one))
        return refuse(422, 'INVALID_ORIGIN')
      if (!origins.every((one) => isApproved(form.practiceId, new URL(one).hostname)))
        return refuse(422, 'ORIGIN_NOT_APPROVED')
      form.origins = origins
      return ok()
    }),
    'POST /forms/:id/embed-snippet': ofForm(world, (form, { body }) => {
      const { origin, rotate } = recordOf(body)
      if (!form.embed_enabled) return refuse(409, 'EMBED_DISABLED')
      if (!form.origins.includes(textOf(origin))) return refuse(422, 'ORIGIN_NOT_ALLOWED')
      // The key is reused until a literal true asks for a new one, so repeated requests give the
      // same page address.
      if (rotate === true || !form.embedKey) form.embedKey = randomUUID()
      const page = `${world.origin()}/f/${form.form_id}?key=${form.embedKey}`
      return ok({
        data: {
          script_snippet: `<script src="${world.origin()}/embed.js" data-form="${page}" async></script>`,
          iframe_snippet: `<iframe src="${page}" title="Form" width="100%" height="800"></iframe>`,
        },
      })
    }),
  }
}
