/*
 * Stores packets, the ordered lists of forms that a practice offers together, and serves the
 * routes that create, read, change and delete them. Packets of all practices share the one list
 * that `bundles` gives, so the routes match on the caller's practice before they touch a record.
 * Creating a packet takes no forms; a later PUT fills it, and `formsRefusal` checks the forms
 * which that request adds. Signed-in callers may read, while changes go through `adminsOnly`.
 */
import { randomUUID } from 'node:crypto'

import type { PacketItem } from '#shared/forms/packets.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type Caller, type World } from '#standin/world.ts'

import { hostedForms } from './formRecords.ts'

export interface Bundle {
  bundle_id: string
  practiceId: string
  name: string
  description: string | null
  /**
   * The public page looks a packet up by this alone, without a practice, so it has to be unique
   * across all practices.
   */
  bundle_slug: string
  enabled: boolean
  items: PacketItem[]
  show_practice_branding: boolean
  updated_at: string
}

export const bundles = (world: World) => world.feature<Bundle[]>('bundles', () => [])

export function addBundle(world: World, given: Pick<Bundle, 'practiceId' | 'name'> & Partial<Bundle>): Bundle {
  const bundle: Bundle = {
    bundle_id: `bundle_${randomUUID()}`,
    description: null,
    bundle_slug: randomUUID().slice(0, 8),
    enabled: true,
    items: [],
    show_practice_branding: true,
    updated_at: timestamp(world),
    ...given,
  }
  bundles(world).push(bundle)
  return bundle
}

/** The refusal for the first of these forms that a client couldn't open. */
export function formsRefusal(world: World, practiceId: string, items: { form_id: string }[]): Answer | null {
  // Stops at the first form that fails, so the order of the items decides which refusal is given.
  // A form of another practice counts as not found, and an empty list passes.
  for (const { form_id } of items) {
    const form = hostedForms(world).find((one) => one.form_id === form_id && one.practiceId === practiceId)
    if (!form) return refuse(404, 'FORM_NOT_FOUND')
    if (!form.is_enabled || !form.hosted_page_enabled) return refuse(400, 'FORM_NOT_PUBLISHED')
  }
  return null
}

export function packetRoutes(world: World): Routes {
  const recordOf = ({ practiceId: _practice, ...bundle }: Bundle) => ({
    ...bundle,
    hosted_url: `${world.origin()}/packet/${bundle.bundle_slug}`,
  })
  // Wraps a handler so that it runs only with a packet of the caller's own practice. Another
  // practice's packet gives the same 404 as an id that doesn't exist.
  const ofBundle = (handler: (bundle: Bundle, request: Request) => Answer) => (request: Request, caller: Caller) => {
    const bundle = bundles(world).find(
      (one) => one.bundle_id === request.params.id && one.practiceId === caller.practiceId,
    )
    return bundle ? handler(bundle, request) : refuse(404, 'BUNDLE_NOT_FOUND')
  }

  return {
    // The list leaves the forms out.
    'GET /bundles': signedIn(world, (_request, { practiceId }) =>
      ok({
        bundles: bundles(world)
          .filter((one) => one.practiceId === practiceId)
          .map((bundle) => ({ ...recordOf(bundle), items: undefined })),
      }),
    ),
    'POST /bundles': adminsOnly(world, ({ body }, { practiceId }) => {
      const { name, description, enabled } = body as Bundle
      if (!name) return refuse(400, 'INVALID_BODY')
      return ok({ bundle_id: addBundle(world, { practiceId, name, description, enabled }).bundle_id })
    }),
    'GET /bundles/:id': signedIn(
      world,
      ofBundle((bundle) => ok(recordOf(bundle))),
    ),
    // Whatever the request leaves out is reset.
    'PUT /bundles/:id': adminsOnly(
      world,
      ofBundle((bundle, { body }) => {
        const {
          name,
          description = null,
          enabled = false,
          items = [],
          bundle_slug = randomUUID(),
          show_practice_branding = false,
        } = body as Partial<Bundle>
        if (!name) return refuse(400, 'INVALID_BODY')
        // Leaving the packet itself out of the search lets a request send its current slug back
        // unchanged.
        if (bundles(world).some((one) => one !== bundle && one.bundle_slug === bundle_slug))
          return refuse(409, 'SLUG_CONFLICT')
        // Only newly added forms are checked. If the packet holds A and the request lists A and B,
        // just B is, so a packet can still be saved after A was unpublished.
        const added = items.filter(({ form_id }) => !bundle.items.some((item) => item.form_id === form_id))
        const refusal = formsRefusal(world, bundle.practiceId, added)
        if (refusal) return refusal
        // The first write comes after the last refusal, so a refused request leaves the packet as
        // it was.
        Object.assign(bundle, { name, description, enabled, bundle_slug, show_practice_branding })
        // Positions follow `order_index`, not the order in the request: 2, 0, 1 is stored as 0, 1,
        // 2. The public page and later sends take their order from this list.
        bundle.items = items.toSorted((one, other) => one.order_index - other.order_index)
        bundle.updated_at = timestamp(world)
        return ok()
      }),
    ),
    'DELETE /bundles/:id': adminsOnly(
      world,
      ofBundle((bundle) => {
        bundles(world).splice(bundles(world).indexOf(bundle), 1)
        return ok()
      }),
    ),
  }
}
