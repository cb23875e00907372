import { accountOf } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';
import { flagsInTexts } from '../service/operations/operation.ts';

/** The administrator's actions for what users may set. */
export function settingsActions(company: Company, personOf: (name: string) => Person) {
  const loggedIn = () => new Set([...company.sessions].map(({ person }) => person));

  return {
    setAdminSettings(settings: Record<string, boolean>): void {
      company.adminSettings = settings;
      for (const person of loggedIn()) notify(company, person, 2058, flagsInTexts(settings));
    },
    setPasswordRules: (rules: Partial<Company['passwordRules']>) =>
      void Object.assign(company.passwordRules, rules),
    /** Requires a new password at the person's next logins, until they have set one. */
    demandNewPassword({ person }: { person: string }): void {
      accountOf(company, personOf(person)).info.resetPasswordOnLogin = true;
    },
    /** Decides whether the person's settings have the page with the code. Valid from the next login. */
    allowSelfDeployment({ person, allowed }: { person: string; allowed: boolean }): void {
      accountOf(company, personOf(person)).info.enableSelfDeploymentFlags = allowed;
    },
    /** Decides whether the person's Windows client updates itself and offers a choice of download servers. */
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
