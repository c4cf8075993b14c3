/*
 * Builds the catalogue entry of a consent form that a parent or guardian signs to allow the
 * recording of a child's counseling sessions. The content helpers supply texts whose ids are still
 * open; buildDocument() then has them numbered, puts the title and description above them and
 * gives the form the look of a printed document. What guardianSignatures() returns is spread in at
 * the end of the same list.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, heading, paragraph, richText } from '#main/formTemplates/kit/content.ts'
import { guardianSignatures } from '#main/formTemplates/kit/guardianSignatures.ts'

/**
 * The order of the elements also decides their ids: "Acknowledgment" is the sixth heading and
 * becomes heading_6, and a heading added above it would make it heading_7. The text [number] is
 * not a placeholder that the service fills in, as only {{practice_name}} is replaced; whoever
 * publishes the form has to edit it.
 */
export const videoRecordingConsent = buildDocument({
  template_id: 'video-recording-consent',
  template_name: 'Video & Media Recording Consent',
  category: 'Intake & Onboarding',
  best_for:
    'Consent to record counseling sessions on video or audio. Fill in how long you keep recordings before you publish it.',
  title: 'Client Release for Video and Electronic Media Recording',
  description: 'With this form you consent to the recording of counseling sessions.',
  submitLabel: 'Agree & submit',
  // oxfmt-ignore
  elements: [
    heading('Consent to recording'),
    paragraph('I am the parent or guardian of the child named in our records. I consent to the video or audio recording of my child’s counseling sessions, and to the secure storage of these recordings on electronic media.'),
    paragraph('<strong>By signing this form, I acknowledge the following:</strong>'),
    heading('Why sessions are recorded'),
    paragraph('Recordings are made only to train and supervise counselors.'),
    paragraph('Any other use needs a separate written consent from me.'),
    heading('Knowledge and consent'),
    richText(bulletList('No session is recorded without my full knowledge.', 'No recording is shared, published or distributed unless I expressly allow it in writing.')),
    heading('Storage and retention'),
    richText(bulletList('The provider stores all recordings securely.', 'Every recording is erased from all media within [number] days after the session.')),
    heading('The provider’s responsibility'),
    paragraph('The provider uses the recordings professionally, keeps them confidential and secure, and disposes of them properly.'),
    heading('Acknowledgment'),
    paragraph('I have read this release and agree to it. I consent to the recording of my child’s counseling sessions.'),
    ...guardianSignatures(),
  ],
})
