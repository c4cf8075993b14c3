/*
 * Defines the agreement that a member signs before joining a therapy group. It collects a few
 * details, states the rules and the limits of confidentiality, and then asks for consent and a
 * signature. The texts come before the consents that refer to them, and buildDocument keeps it all
 * in one template.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, heading, paragraph, richText } from '#main/formTemplates/kit/content.ts'
import { consentField, nameField, phoneField, textareaField, textField } from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'

/**
 * Rules and limits have separate consents, because the first is a promise by the member and the
 * second an understanding that other members may break theirs. Merging them would lose that
 * difference. The shared signature elements are a list and have to be spread, or they would sit as
 * a nested array among the fields.
 */
export const groupTherapyAgreement = buildDocument({
  template_id: 'group-therapy-agreement',
  template_name: 'Group Therapy Agreement',
  category: 'Specialty Workflows',
  best_for: 'The rules of a therapy group, with each member’s consent.',
  title: 'Group therapy agreement',
  description: 'A group works when everybody can rely on the same rules.',
  submitLabel: 'Agree & submit',
  // oxfmt-ignore
  elements: [
    nameField('client_name', 'Your name'),
    textField('group_name', 'Name of the group'),
    phoneField('phone', 'Phone'),
    textareaField('goals', 'What do you hope to get from the group?'),
    heading('Rules of the group'),
    richText(bulletList(
      'What is said in the group stays in the group. So does who is in it.',
      'I come on time, and tell the group leader if I can’t come.',
      'I may pass on any question.',
      'I treat everybody with respect, and speak for myself.',
      'I don’t come under the influence of alcohol or drugs.',
      'Nobody records the group.',
    )),
    heading('Confidentiality'),
    paragraph('The group leader is bound by confidentiality under the law, with its usual exceptions for safety. The other members promise it, but the practice can’t guarantee that they keep it.'),
    consentField('accepts_rules', 'I agree to the rules of the group.'),
    consentField('accepts_limits', 'I understand the limits of confidentiality in a group.'),
    ...clientOrRepresentativeSigns,
  ],
})
