import { accountOf } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';

/** The administrator's hands in what users may set. */
export function settingsActions(company: Company, personOf: (name: string) => Person) {
  const loggedIn = () => new Set([...company.sessions].map(({ person }) => person));

  return {
    setAdminSettings(settings: Record<string, boolean>): void {
      company.adminSettings = settings;
      for (const person of loggedIn()) notify(company, person, 2058, settings);
    },
    setPasswordRules: (rules: Partial<Company['passwordRules']>) =>
      void Object.assign(company.passwordRules, rules),
    /** From the person's next login until they have set another. */
    demandNewPassword({ person }: { person: string }): void {
      accountOf(company, personOf(person)).info.resetPasswordOnLogin = true;
    },
    /** Whether the person's settings offer the page with the code, from their next login on. */
    allowSelfDeployment({ person, allowed }: { person: string; allowed: boolean }): void {
      accountOf(company, personOf(person)).info.enableSelfDeploymentFlags = allowed;
    },
    /** Whether the person's Windows client updates itself, and so has a download server to choose. */
    allowCloudUpdates({ person, allowed }: { person: string; allowed: boolean }): void {
      accountOf(company, personOf(person)).info.upgradeFromCloud = String(allowed);
      notify(company, personOf(person), 2063, { updatefromCloud: String(allowed) });
    },
    setLinkLife: ({ seconds }: { seconds: number }) => void (company.linkLife = seconds),
    allowCalendar({ person, allowed }: { person: string; allowed: boolean }): void {
      accountOf(company, personOf(person)).calendar.serversideCalstatusEnabled = Number(allowed);
      notify(company, personOf(person), 2015);
    },
  };
}
