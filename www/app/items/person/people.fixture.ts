import type { Person } from '../records.ts';

/** Somebody of the directory. The id is also the login. */
export function makePerson(id: string, name = '', more: Partial<Person> = {}): Person {
  const [firstName = '', lastName = ''] = name.split(' ');
  return {
    id,
    login: id,
    firstName,
    lastName,
    highlightSection: {},
    _searchList: [],
    _searchString: '',
    ...more,
  };
}
