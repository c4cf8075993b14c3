/*
 * Supplies the starting texts of a campaign for each type of practice. A type brings its own
 * description and two samples, and takes the other five texts from one shared set. The texts hold
 * placeholders, so they have to go through applyPracticeInfo before they are shown or sent. The
 * tests submit each template to the same checks as typed text, so a change here has to keep within
 * the limits in campaignRules.
 */
import type { PracticeSpecialty } from '#shared/practice/businessDetails.ts'

/** What a campaign tells the carriers. The person edits five of the texts; the service writes the others anew. */
export interface CampaignTexts {
  /**
   * Must contain the practice's name to pass its check, which is why the templates open with the
   * placeholder. It also needs 50 characters.
   */
  description: string
  /** How clients agree to texts. */
  messageFlow: string
  /**
   * Checked for the practice's name as well, with a minimum of 20 characters.
   */
  sample1: string
  /**
   * Its rule doesn't ask for the name, though the templates carry it.
   */
  sample2: string
  /**
   * The payment request. It is shown while the service's own wording is loading or couldn't be
   * read, and isn't part of what is sent.
   */
  sample3: string
  /**
   * The one shared text that uses the phone placeholder.
   */
  helpMessage: string
  /**
   * Sent along with messageFlow unless the service has given its own wording.
   */
  optinMessage: string
  /**
   * Confirms that someone has unsubscribed, and can be edited like the HELP response.
   */
  optoutMessage: string
}

/**
 * Spread first into each template, so a type could replace one of these by naming it after the
 * spread; at present none does. That is why templateOptIn can use the therapy template for a
 * custom or unknown type: the opt-in wording and the payment sample are the same in all of them.
 * The tests expect "STOP" or "agreed to it" in each text, so rewording has to keep one of the two.
 */
const SHARED = {
  messageFlow:
    'Clients of {practiceName} agree to texts on the intake form, where they tick a box that starts out empty beside these words: "{practiceName} may text me about my appointments, care and payments. How often varies. Msg & data rates may apply. Reply STOP to opt out or HELP for help." Nobody has to agree to be seen.',
  sample3:
    '{practiceName}: You have a payment request for $85.00. Pay at https://pay.example.com/r/7Kd2. Reply STOP to opt out.',
  helpMessage:
    '{practiceName}: Need a hand? Call us at {practicePhone}. Msg & data rates may apply. Reply STOP to opt out.',
  optinMessage:
    '{practiceName}: You’ll now get texts about your appointments, care and payments. How often varies. Msg & data rates may apply. Reply HELP for help or STOP to opt out.',
  optoutMessage:
    '{practiceName}: You’re unsubscribed, so we won’t text you again. To get texts after STOP, reply START.',
}

/** "{practiceName}" and "{practicePhone}" are filled in. */
export const CAMPAIGN_TEMPLATES: Readonly<Record<PracticeSpecialty, CampaignTexts>> = {
  therapy: {
    ...SHARED,
    description:
      '{practiceName} is a counseling practice. We text clients who agreed to it about their sessions: reminders, changes of time, forms to fill in before a visit, answers to their questions, and payment requests and receipts.',
    sample1:
      '{practiceName}: Your session is tomorrow at 2:00 PM. To change it, call {practicePhone}. Reply STOP to opt out.',
    sample2:
      '{practiceName}: Please fill in your intake form before your first session. Questions? Call {practicePhone}. Reply STOP to opt out.',
  },
  medical: {
    ...SHARED,
    description:
      '{practiceName} is a medical practice. We text patients who agreed to it about their visits: reminders, changes of time, how to prepare, news from the office, and payment requests and receipts.',
    sample1:
      '{practiceName}: You have a visit on Tuesday at 9:30 AM. To change it, call {practicePhone}. Reply STOP to opt out.',
    sample2:
      '{practiceName}: Our office closes at noon on Friday. For anything urgent that afternoon, call {practicePhone}. Reply STOP to opt out.',
  },
  chiro: {
    ...SHARED,
    description:
      '{practiceName} offers chiropractic care and physical therapy. We text patients who agreed to it about their treatment: reminders, open times, what to bring, and payment requests and receipts.',
    sample1:
      '{practiceName}: See you Thursday at 4:15 PM. Wear something you can move in. Can’t come? Call {practicePhone}. Reply STOP to opt out.',
    sample2:
      '{practiceName}: A time opened up this Wednesday at 11:00 AM. Call {practicePhone} if you’d like it. Reply STOP to opt out.',
  },
  medspa: {
    ...SHARED,
    description:
      '{practiceName} offers skin care and aesthetic treatments. We text clients who agreed to it about their bookings: reminders, how to prepare, care after a treatment, and payment requests and receipts.',
    sample1:
      '{practiceName}: You’re booked for Friday at 1:00 PM. To change it, call {practicePhone}. Reply STOP to opt out.',
    sample2:
      '{practiceName}: Please stay out of the sun for two days before your visit. Questions? Call {practicePhone}. Reply STOP to opt out.',
  },
  home_care: {
    ...SHARED,
    description:
      '{practiceName} cares for people in their own homes. We text clients and relatives who agreed to it about the visits: who comes and when, changes to the plan, answers to their questions, and payment requests and receipts.',
    sample1:
      '{practiceName}: Your caregiver arrives tomorrow at 8:00 AM. To change the visit, call {practicePhone}. Reply STOP to opt out.',
    sample2:
      '{practiceName}: Monday is a holiday, so visits follow the weekend plan. Questions? Call {practicePhone}. Reply STOP to opt out.',
  },
  custom: {
    ...SHARED,
    description:
      '{practiceName} sees clients by appointment. We text those who agreed to it: appointment reminders, changes of time, answers to their questions, news from the office, and payment requests and receipts.',
    sample1:
      '{practiceName}: Your appointment is tomorrow at 10:00 AM. To change it, call {practicePhone}. Reply STOP to opt out.',
    sample2:
      '{practiceName}: We’re closed next Monday and back on Tuesday. Questions? Call {practicePhone}. Reply STOP to opt out.',
  },
}
