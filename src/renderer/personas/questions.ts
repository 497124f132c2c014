import type { PersonaQuestion } from './persona.ts'

/** What each seat would like to know of the operator. */
export const PERSONA_QUESTIONS = {
  oskin: [
    {
      id: 'brief_time',
      label: 'When should the daily brief be ready?',
      kind: 'select',
      options: ['06:00', '07:00', '08:00', '09:00'],
    },
    {
      id: 'time_zone',
      label: 'Which time zone do you work in?',
      kind: 'text',
      hint: 'For example Europe/Lisbon.',
    },
    { id: 'standing_meetings', label: 'Which meetings must never move?', kind: 'text' },
  ],
  truvo: [
    { id: 'industry', label: 'Which industry are you in?', kind: 'text' },
    { id: 'monthly_leads', label: 'How many new leads do you want a month?', kind: 'text' },
    {
      id: 'customer_value',
      label: 'What is a customer worth in the first year?',
      kind: 'text',
      hint: 'A rough figure is enough.',
    },
    {
      id: 'main_channel',
      label: 'Which channel works best today?',
      kind: 'select',
      options: ['Referrals', 'Search', 'Paid ads', 'Outbound', 'Events'],
    },
  ],
  lumo: [
    {
      id: 'brand_voice',
      label: 'How should your brand sound?',
      kind: 'select',
      options: ['Warm', 'Plain', 'Playful', 'Expert', 'Bold'],
    },
    {
      id: 'main_format',
      label: 'What do you publish most?',
      kind: 'select',
      options: ['Posts', 'Short video', 'Long video', 'Email', 'Print'],
    },
    { id: 'references', label: 'Which brands do you like the look of?', kind: 'text' },
  ],
  penfra: [
    {
      id: 'fiscal_year',
      label: 'When does your fiscal year start?',
      kind: 'select',
      options: ['January', 'April', 'July', 'October'],
    },
    {
      id: 'currency',
      label: 'Which currency do you report in?',
      kind: 'select',
      options: ['EUR', 'USD', 'GBP', 'CHF', 'Other'],
    },
    {
      id: 'runway_floor',
      label: 'Below how many months of runway should I warn you?',
      kind: 'text',
    },
  ],
  ithra: [
    {
      id: 'regime',
      label: 'Which rules apply to you?',
      kind: 'select',
      options: ['Health privacy', 'General data protection', 'Financial services', 'None of these'],
    },
    {
      id: 'risk_tolerance',
      label: 'How careful should reviews be?',
      kind: 'select',
      options: ['Strict', 'Balanced', 'Light'],
    },
    {
      id: 'sensitive_claims',
      label: 'Which claims need a second reader?',
      kind: 'text',
      hint: 'For example results, prices or health.',
    },
  ],
  ilvo: [
    { id: 'vips', label: 'Who are your most important customers?', kind: 'text' },
    {
      id: 'tone',
      label: 'How do you write to customers?',
      kind: 'select',
      options: ['Formal', 'Friendly', 'Short and direct'],
    },
    { id: 'quote_terms', label: 'Which terms belong in every quote?', kind: 'text' },
  ],
  hadrel: [
    {
      id: 'stack',
      label: 'What is your main stack?',
      kind: 'text',
      hint: 'Languages, frameworks and where it runs.',
    },
    {
      id: 'verify_gate',
      label: 'What must pass before a change is merged?',
      kind: 'select',
      options: ['Types and lint', 'Unit tests', 'All tests', 'All tests and a review'],
    },
    { id: 'protected_areas', label: 'Which folders must nobody change unasked?', kind: 'text' },
  ],
  wescot: [
    { id: 'research_domain', label: 'What should research watch?', kind: 'text' },
    {
      id: 'cadence',
      label: 'How often do you want a report?',
      kind: 'select',
      options: ['Daily', 'Weekly', 'Monthly', 'Only when asked'],
    },
    { id: 'competitors', label: 'Who are your closest competitors?', kind: 'text' },
  ],
} satisfies Record<string, PersonaQuestion[]>
