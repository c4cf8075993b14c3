/*
 * Declares the form with which a client asks for an appointment. The field helpers and one direct
 * buildElement call make the list of elements, and buildTemplate turns that list into the exported
 * constant once, when the module loads.
 */
import { buildTemplate } from '#main/formTemplates/kit/buildTemplate.ts'
import {
  checkboxGroupField,
  daysOptions,
  emailField,
  nameField,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  timeOfDayOptions,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { buildElement } from '#shared/formspec/elementTypes.ts'

/**
 * The slot picker is built with required: false, because the days and times groups below it are
 * for people whom no slot suits. Making it required would shut them out. It goes through
 * buildElement, as none of the imported field helpers makes a scheduling element.
 */
export const appointmentRequest = buildTemplate({
  template_id: 'appointment-request',
  template_name: 'Appointment Request',
  category: 'Website & Scheduling',
  mode: 'contact',
  best_for: 'Lets clients pick a time from your calendar, or say when they are free.',
  title: 'Request an appointment',
  description: 'Pick a time that suits you. If there is none, tell us when you are free.',
  submitLabel: 'Request appointment',
  elements: [
    nameField('name', 'Your name'),
    emailField('email'),
    phoneField('phone', 'Phone', REQUIRED),
    radioField('new_client', 'Are you a new client?', yesNoOptions, REQUIRED),
    buildElement('scheduling', { id: 'appointment', label: 'Pick a time', required: false }),
    checkboxGroupField('days', 'If no time suits you: which days would work?', daysOptions),
    checkboxGroupField('times', 'At what time of day?', timeOfDayOptions),
    textareaField('note', 'Anything we should know to schedule your visit?'),
  ],
})
