/**
 * Turns one bar-separated string each into the options for services and insurances, and removes
 * repeated entries from a list. The value of an option is the very text that is shown. When a list
 * holds both EMDR and emdr, the first spelling stays and the later one is dropped, with the order
 * unchanged.
 */
const optionsOf = (list: string) => list.split('|').map((value) => ({ value, label: value }))

/**
 * Only the bar separates entries, so the slash in OB/GYN stays inside one. Rewording an entry
 * changes its value as well as its label.
 */
export const SERVICE_OPTIONS = optionsOf(
  'Individual Therapy|Couples Therapy|Family Therapy|Group Therapy|Child & Adolescent|Psychiatry|Psychological Testing|EMDR|CBT|DBT|Play Therapy|Art Therapy|Substance Abuse|Trauma & PTSD|Anxiety & Depression|Grief Counseling|Medication Management|Primary Care|Preventive Care|Wellness Exams|Annual Physicals|Chronic Disease Management|Urgent Care|General Dentistry|Cosmetic Dentistry|Orthodontics|Oral Surgery|Pediatric Dentistry|Periodontics|Endodontics|Dental Implants|Chiropractic Adjustments|Physical Therapy|Sports Rehabilitation|Pain Management|Occupational Therapy|Massage Therapy|Dermatology|Botox|Dermal Fillers|Chemical Peels|Laser Treatments|Facials|Skin Cancer Screening|Optometry|Eye Exams|Contact Lens Fitting|Vision Therapy|Cardiology|Orthopedics|OB/GYN|Pediatrics|ENT|Allergy & Immunology|Gastroenterology|Neurology|Urology|Telehealth|Life Coaching|Nutrition Counseling|Speech Therapy',
)

export const INSURANCE_OPTIONS = optionsOf(
  "Aetna|Anthem / BCBS|Blue Cross Blue Shield|Cigna / Evernorth|Humana|Kaiser Permanente|Medicaid|Medicare|Molina Healthcare|Oscar Health|Oxford|Tricare|UnitedHealthcare / Optum|Ambetter|Centene|Guardian|MetLife|Delta Dental|VSP|EyeMed|Workers' Compensation|Self-Pay / Out of Network|Sliding Scale",
)

/** The same service in other capitals, as another screen writes it, counts once. */
export const withoutDoubles = (list: readonly string[]): string[] =>
  list.filter((entry, index) => list.findIndex((other) => other.toLowerCase() === entry.toLowerCase()) === index)
