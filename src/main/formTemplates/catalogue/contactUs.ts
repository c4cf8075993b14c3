/*
 * Defines a short contact form for a website. It goes through buildTemplate in “contact” mode, and
 * asks for a name and a message but leaves the means of reply open.
 */
import { buildTemplate } from '#main/formTemplates/kit/buildTemplate.ts'
import {
  contactMethodOptions,
  emailField,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
} from '#main/formTemplates/kit/fields.ts'

/**
 * Email and phone aren’t marked REQUIRED here, so visitors can choose which of them to give.
 */
export const contactUs = buildTemplate({
  template_id: 'contact-us',
  template_name: 'Contact us',
  category: 'Website & Scheduling',
  mode: 'contact',
  best_for: 'A short contact form for your website.',
  title: 'Contact {{practice_name}}',
  description: 'Tell us how we can help, and we’ll get back to you.',
  elements: [
    textField('first_name', 'First name', REQUIRED),
    textField('last_name', 'Last name', REQUIRED),
    emailField('email'),
    phoneField('phone'),
    radioField('contact_method', 'How should we reach you?', contactMethodOptions),
    textareaField('message', 'How can we help?', REQUIRED),
  ],
})
