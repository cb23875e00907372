import type { TrustedTypePolicy, TrustedTypesWindow } from 'trusted-types/lib/index.js';

/** Markup, or the address of a script. */
type Guarded = 'createHTML' | 'createScriptURL';

/**
 * Makes a function that turns texts into trusted ones, for one place in the code where the page's content policy
 * allows no plain text. The policy has to allow the name. `rule` may refuse a text by throwing.
 */
export function trustedTexts(kind: Guarded, name: string, rule = (text: string): string => text) {
  let policy: TrustedTypePolicy | undefined;
  return (text: string): string => {
    const { trustedTypes } = window as unknown as TrustedTypesWindow;
    policy ??= trustedTypes?.createPolicy(name, { [kind]: rule }) as TrustedTypePolicy | undefined;
    // A cast, as the types of the page's own operations only know texts.
    return (policy ? policy[kind](text) : rule(text)) as string;
  };
}
