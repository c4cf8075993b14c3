/*
 * Builds the notice that tells a client how an associate's sessions are billed, and takes the
 * client's consent to it. The text comes first and the signature fields last, because “by signing”
 * refers to everything above them.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, heading, paragraph, richText } from '#main/formTemplates/kit/content.ts'
import { guardianSignatures } from '#main/formTemplates/kit/guardianSignatures.ts'

/**
 * The supervisor stands in square brackets, which the catalogue test expects blankIn to report;
 * {{practice_name}} has no square bracket and doesn't count. The elements written out here hold no
 * question, so the 3 required ones in the test's row come from guardianSignatures(). It returns
 * several elements, hence the spread, and a change to it can alter this form's counts.
 */
export const supervisoryBillingNotification = buildDocument({
  template_id: 'supervisory-billing-notification',
  template_name: 'Supervisory Billing Notification',
  category: 'Administrative & Billing',
  best_for:
    'Tells clients that an LPC Associate’s sessions are billed through the supervisor. Fill in the supervisor’s name before you publish it.',
  title: 'Client Notification of Supervisory Billing by an LPC Associate',
  description: 'Disclosure of our supervisory billing arrangement, and your consent to it.',
  submitLabel: 'Agree & submit',
  // oxfmt-ignore
  elements: [
    heading('Acknowledgment of supervisory billing'),
    paragraph('By signing this form, I acknowledge that I have been told the following:'),
    richText(bulletList(
      'Supervisory billing means that sessions with an associate are billed under the name of the licensed provider who supervises them.',
      'It is common, because it lets associates see clients and gain the experience that a full license takes.',
      'It is used until the associate is licensed to practice independently.',
      'The supervising provider is responsible for the associate’s services under state and federal law.',
    )),
    heading('Provider and supervisor'),
    richText(bulletList('Associate: {{practice_name}}', 'Supervisor: [name and credentials of the supervisor]')),
    paragraph('Where the payer allows it, services may be billed with the supervising clinician as the rendering clinician. Routine counseling needs no prior authorization.'),
    heading('Supervision'),
    paragraph('The supervisor makes sure that the services stay within the associate’s training and scope of practice.'),
    paragraph('The supervisor gives the associate ongoing feedback, oversight and guidance.'),
    heading('Consent'),
    paragraph('By signing, I consent to receive services under this arrangement.'),
    ...guardianSignatures(),
  ],
})
