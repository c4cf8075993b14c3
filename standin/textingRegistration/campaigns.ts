/*
 * Answers the requests that register a local number's texting campaign. The registration lives in
 * fields on the line, and `isDue` works out from `campaign_status` whether a submission is
 * accepted and what fee is shown. A submission passes the due check, the business details and the
 * fee in that order, and only then sets the status to PENDING. `decide` in `carriers.ts` later
 * writes the outcome into the same fields.
 */
import { isCampaignRetry, wasCampaignSubmitted } from '#shared/lines/textingRegistration.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { changeLine, ofLine, ofLineAsAdmin, type Line } from '#standin/lines.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { charge, textingFees } from './carriers.ts'

const statusOf = (line: Line) => textOf(line.fields?.campaign_status)
/** Nothing is with the carriers, or they refused it. */
const isDue = (line: Line) => !wasCampaignSubmitted(statusOf(line)) || isCampaignRetry(statusOf(line))

/** Local numbers can text only after the carriers have approved a campaign for them. */
export function campaignRoutes(world: World): Routes {
  // Texting counts as enabled unless `sms_enabled` is exactly false, so a line without that field
  // reports true.
  const state = (line: Line) => ({
    ok: true,
    campaign_status: statusOf(line) || null,
    campaign_status_reason: line.fields?.campaign_status_reason ?? null,
    sms_enabled: line.fields?.sms_enabled !== false,
  })

  return {
    'GET /lines/:id/texting-fee': ofLine(world, (line) =>
      ok({ fee_cents: isDue(line) ? textingFees(world).cents : 0, texting_available: true }),
    ),
    'GET /lines/:id/texting/10dlc-optin-preview': ofLine(world, (line) => {
      const name = textOf(practiceDetailsOf(world, line.practiceId).business.legal_name) || line.displayName
      return ok({
        messageFlow: `Clients of ${name} tick an empty box on the intake form, which says that they agree to texts and how to stop them.`,
        optinMessage: `${name}: You will get texts about your appointments. Msg & data rates may apply. Reply HELP for help, STOP to opt out.`,
        sample3: `${name}: You have a payment request for $85.00. Pay at ${world.origin()}/pay/sample. Reply STOP to opt out.`,
        method: 'web_form',
        pageUrl: `${world.origin()}/opt-in/${line.id}`,
      })
    }),
    'POST /lines/:id/submit-10dlc': ofLineAsAdmin(world, (line, { body }) => {
      // Comes first, so that a repeated submission neither asks for the fee nor overwrites the
      // content that is pending.
      if (!isDue(line)) return ok({ ok: true, message: 'Already submitted', already_submitted: true })
      const { legal_name, ein_last4 } = practiceDetailsOf(world, line.practiceId).business
      if (!legal_name || !ein_last4)
        return refuse(422, 'BUSINESS_INFO_INCOMPLETE', {}, 'The legal name or the EIN is missing.')
      // Runs after the business details have passed, so that a 422 costs nothing. `isDue` holds by
      // now, hence the plain true. At the default fee of 1950, a body without `accept_fee_cents:
      // 1950` gets the 409, and the line stays as it was.
      const refusal = charge(world, line, true, recordOf(body).accept_fee_cents)
      if (refusal) return refusal
      const { campaignContent } = recordOf(body)
      changeLine(world, line, {
        campaign_status: 'PENDING',
        campaign_status_reason: null,
        sms_enabled: false,
        campaign_content: campaignContent,
      })
      return ok({ ok: true, message: 'Submitted' })
    }),
    'POST /lines/:id/refresh-10dlc': ofLine(world, (line) => ok(state(line))),
  }
}
