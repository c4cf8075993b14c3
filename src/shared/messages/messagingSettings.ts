export interface ReminderSettings {
  enabled: boolean
  hours_before: number[]
  channels: { sms: boolean; email: boolean }
  /** The wordings hold placeholders such as {first_name}. */
  sms_text: string
  email_subject: string
  email_body: string
}

export interface MessagingSettings {
  /** When automatic and bulk texts may go out, in the practice's time. */
  quiet_hours: { enabled: boolean; start: string; end: string }
  timezone: string | null
  reminders: ReminderSettings
  reminder_defaults: ReminderSettings
  link_previews: { enabled: boolean }
  can_edit: boolean
}
