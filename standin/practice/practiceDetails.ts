/*
 * Holds what a practice says about itself and answers the requests that read or change it. Most of
 * it sits in one details object per practice, while the slug and the display name live on the
 * practice's own record. The handlers change both in place, so the snapshot, the footer line and
 * later answers see a change at once. A logo takes two steps: initiate grants an upload and gives
 * its id, and finalize turns the stored bytes under that id into the logo's address.
 */
import { digitsOf } from '#shared/clients/phone.ts'
import { normalizeBrandColor, readableWithWhite } from '#shared/practice/brand.ts'
import { BUSINESS_IDENTITY_FIELDS, formatAddressLine, specialtyOf } from '#shared/practice/businessDetails.ts'
import { isPoweredByPlace } from '#shared/practice/poweredBy.ts'
import { logoProblem } from '#shared/practice/practiceLogo.ts'
import { isRecordObject, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { saveCallerId } from '#standin/callerId.ts'
import { adminsOnly, isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Routes } from '#standin/router.ts'
import { dataUrlOf, grantUpload } from '#standin/storage.ts'
import { signedIn, type Caller, type World } from '#standin/world.ts'

interface PracticeDetails {
  /** Null in a practice where nobody has chosen one. */
  timezone: string | null
  brand_color: string | null
  organization_logo_url: string | null
  powered_by: Record<string, boolean>
  business: Record<string, unknown>
  /**
   * While this is null, the footer line is made from `business` instead.
   */
  mailing: Record<string, string> | null
}

/**
 * Gives the stored object itself, made with these first values when first asked for. Callers
 * assign to its fields and write nothing back.
 */
export const practiceDetailsOf = (world: World, practiceId: string) =>
  world.feature<PracticeDetails>(`practice:${practiceId}`, () => ({
    timezone: 'America/Los_Angeles',
    brand_color: null,
    organization_logo_url: null,
    powered_by: {},
    business: {},
    mailing: null,
  }))

/** The zone in which the service itself counts the practice's hours. */
export const zoneOf = (world: World, practiceId: string) =>
  practiceDetailsOf(world, practiceId).timezone ?? 'America/Chicago'

/** The fields of the settings snapshot that the practice's own pages edit. */
export function snapshotOfPractice(world: World, practiceId: string) {
  // Takes out the two fields that stay off the snapshot. A field added to `PracticeDetails` will
  // show up there unless it is taken out here too.
  const { business: _business, mailing: _mailing, ...shown } = practiceDetailsOf(world, practiceId)
  const practice = world.records.practices.find(({ id }) => id === practiceId)
  return { ...shown, practice_slug: practice?.slug ?? null, organization_name: practice?.name ?? null }
}

/** The line in the footer of the practice's newsletters; empty while it has no address. */
export function footerAddress(world: World, practiceId: string): string {
  const { mailing, business } = practiceDetailsOf(world, practiceId)
  // Joins the lines that have text: "12 Oak St" and "Suite 4" become "12 Oak St, Suite 4", and an
  // empty second line leaves no stray comma.
  const street = mailing && [mailing.line1, mailing.line2].filter(Boolean).join(', ')
  return formatAddressLine(mailing ? { ...mailing, street } : business)
}

/** What the practice says about itself: its record, its form link, its logo, its business and its mailing address. */
export function practiceDetailRoutes(world: World): Routes {
  const practiceOf = (practiceId: string) => world.records.practices.find(({ id }) => id === practiceId)

  // Makes one kind of change per request, the first that matches: caller ID name, time zone, brand
  // color, then the "powered by" places. A body with both a time zone and a color changes just the
  // time zone. A null time zone isn't text, so it can't clear the stored one.
  function changePractice(body: unknown, { practiceId }: Caller): Answer {
    const given = recordOf(body)
    const details = practiceDetailsOf(world, practiceId)
    if ('caller_id_name' in given) return saveCallerId(world, practiceId, given.caller_id_name)
    if (typeof given.timezone === 'string') {
      if (!Intl.supportedValuesOf('timeZone').includes(given.timezone)) return refuse(422, 'INVALID_TIMEZONE')
      details.timezone = given.timezone
    } else if ('brand_color' in given) {
      // A value that normalizes to nothing is stored as null, which clears the color and skips the
      // contrast check.
      const color = normalizeBrandColor(given.brand_color) ?? null
      if (color && !readableWithWhite(color)) return refuse(422, 'COLOR_TOO_LIGHT')
      details.brand_color = color
    } else if (isRecordObject(given.powered_by)) {
      // Unknown places are dropped, and places that aren't given keep their setting. Only a real
      // `true` turns one on; the text "true" turns it off.
      const places = Object.entries(given.powered_by).filter(([place]) => isPoweredByPlace(place))
      details.powered_by = {
        ...details.powered_by,
        ...Object.fromEntries(places.map(([place, on]) => [place, on === true])),
      }
    } else return refuse(422, 'INVALID_BODY')
    return ok({})
  }

  // The kind is worked out from the first line on each answer: "PO Box 12" gives `po_box`, while
  // "12 Boxwood Ln" gives `street`, because "box" has to be a word of its own. It is set after the
  // spread, so it wins over a stored field of that name.
  function mailingAnswer(caller: Caller): Answer {
    const { mailing } = practiceDetailsOf(world, caller.practiceId)
    const text = footerAddress(world, caller.practiceId)
    return ok({
      mailing_address: mailing && {
        ...mailing,
        kind: /\bbox\b/i.test(mailing.line1 ?? '') ? 'po_box' : 'street',
        usable: true,
      },
      email_footer_address: text ? { text, source: mailing ? 'mailing' : 'business' } : null,
      can_edit: isAdmin(world, caller),
    })
  }

  return {
    'PATCH /practice': adminsOnly(world, ({ body }, caller) => changePractice(body, caller)),
    'PATCH /practice/slug': adminsOnly(world, ({ body }, { practiceId }) => {
      const slug = textOf(recordOf(body).practice_slug)
      // Allows 3 to 50 lowercase letters and digits, with single hyphens between them:
      // "oak-street" passes, while "oak--street", "-oak" and "ab" don't.
      if (!/^(?=.{3,50}$)[a-z\d]+(-[a-z\d]+)*$/.test(slug)) return refuse(422, 'invalid_practice_slug')
      // The practice itself is left out of the search, so sending its present slug again succeeds.
      if (world.records.practices.some((one) => one.slug === slug && one.id !== practiceId))
        return refuse(409, 'slug_unavailable')
      const practice = practiceOf(practiceId)
      if (practice) practice.slug = slug
      return ok({ practice_slug: slug })
    }),

    'POST /uploads/logo/initiate': adminsOnly(world, ({ body }) => {
      const { content_type: type, size_bytes: size } = recordOf(body)
      const problem = logoProblem({ type: textOf(type), size: Number(size) })
      // The code depends on the wording of the problem: a message from `logoProblem` that mentions
      // "MB" counts as a size problem, so rewording it can change the answer.
      if (problem) return refuse(400, problem.includes('MB') ? 'logo_too_large' : 'unsupported_type')
      const { id, ...grant } = grantUpload(world, textOf(type), Number(size))
      return ok({ ...grant, gcs_path: id })
    }),
    'POST /uploads/logo/finalize': adminsOnly(world, ({ body }, { practiceId }) => {
      const url = dataUrlOf(world, textOf(recordOf(body).gcs_path))
      if (!url) return refuse(400, 'UPLOAD_MISSING', {}, 'The logo hasn’t arrived.')
      practiceDetailsOf(world, practiceId).organization_logo_url = url
      return ok({ url })
    }),
    'DELETE /uploads/logo': adminsOnly(world, (_request, { practiceId }) => {
      practiceDetailsOf(world, practiceId).organization_logo_url = null
      return ok()
    }),

    'GET /practice/business-info': signedIn(world, (_request, { practiceId }) =>
      ok({ display_name: practiceOf(practiceId)?.displayName, ...practiceDetailsOf(world, practiceId).business }),
    ),
    'PATCH /practice/business-info': adminsOnly(world, ({ body }, { practiceId }) => {
      // The display name is split off because it belongs to the practice's record. It therefore
      // stays editable after registration, when naming any identity field refuses the whole
      // request, even with an unchanged value.
      const { display_name, ...given } = recordOf(body)
      const { business } = practiceDetailsOf(world, practiceId)
      if ('specialty' in given && !specialtyOf(given.specialty)) return refuse(422, 'INVALID_SPECIALTY')
      if (
        business.brand_registered === true &&
        Object.keys(given).some((name) => oneOf(BUSINESS_IDENTITY_FIELDS, name))
      )
        return refuse(409, 'BRAND_REGISTERED', {}, 'Registered details can’t be changed.')
      // The service keeps the EIN to itself, and gives only its last digits.
      const { ein, ...shown } = given
      // An EIN of "12-3456789" is kept as "6789". Without one in the body the last argument is
      // `false`, which `Object.assign` ignores, so the stored digits stay.
      Object.assign(business, shown, ein !== undefined && { ein_last4: digitsOf(textOf(ein)).slice(-4) })
      const practice = practiceOf(practiceId)
      // A cleared display name falls back to the legal name, then to the record's name. This runs
      // after the merge above, so a legal name from the same request counts.
      if (practice && display_name !== undefined)
        practice.displayName = textOrNull(display_name) ?? textOrNull(business.legal_name) ?? practice.name
      return ok()
    }),

    'GET /practice/mailing-address': signedIn(world, (_request, caller) => mailingAnswer(caller)),
    'PUT /practice/mailing-address': adminsOnly(world, ({ body }, caller) => {
      // The given fields replace the stored address whole. One field with an "@" or "://" refuses
      // all of them.
      const address = Object.fromEntries(Object.entries(recordOf(body)).map(([name, text]) => [name, textOf(text)]))
      if (Object.values(address).some((text) => text.includes('@') || text.includes('://')))
        return refuse(400, 'VALIDATION_ERROR')
      practiceDetailsOf(world, caller.practiceId).mailing = address
      return mailingAnswer(caller)
    }),
    'DELETE /practice/mailing-address': adminsOnly(world, (_request, caller) => {
      practiceDetailsOf(world, caller.practiceId).mailing = null
      return mailingAnswer(caller)
    }),
  }
}
