/**
 * The dozen people whom everybody meets first, each with the number of their portrait. The first one's account is
 * filled in at the login.
 */
export const cast = [
  ['Ann', 'Reed', 'Sales', 'Head of Sales', 'Berlin', 75],
  ['Bob', 'Hale', 'Sales', 'Account Manager', 'Berlin', 81],
  ['Carla', 'Mendes', 'Marketing', 'Brand Manager', 'Lisbon', 15],
  ['Dev', 'Patel', 'Engineering', 'Software Engineer', 'London', 59],
  ['Elin', 'Strand', 'Engineering', 'Test Engineer', 'Gothenburg', 23],
  ['Farid', 'Amini', 'Support', 'Support Specialist', 'Berlin', 13],
  ['Grace', 'Okoro', 'People', 'Recruiter', 'London', 9],
  ['Hugo', 'Laurent', 'Finance', 'Controller', 'Lyon', undefined],
  ['Iris', 'Novák', 'Design', 'Product Designer', 'Prague', 63],
  ['Jonas', 'Weber', 'Support', 'Head of Support', 'Berlin', 50],
  ['Kim', 'Tanaka', 'Engineering', 'Head of Engineering', 'London', 57],
  ['Lena', 'Fischer', 'Front Desk', 'Office Manager', 'Berlin', 6],
] as const;

/**
 * The departments have two to four titles, so an index into them has to be bounded by that entry's
 * own length. No title occurs under two departments, which means that a title found here settles
 * the department. The cast goes beyond this table: its heads, such as the Head of Sales, its
 * Office Manager and the Front Desk are not in it, so a lookup of their titles finds nothing.
 */
export const departments = [
  { name: 'Sales', titles: ['Account Manager', 'Sales Engineer', 'Key Account Manager'] },
  { name: 'Engineering', titles: ['Software Engineer', 'Test Engineer', 'Network Engineer', 'Architect'] },
  { name: 'Support', titles: ['Support Specialist', 'Field Technician', 'Trainer'] },
  { name: 'Marketing', titles: ['Brand Manager', 'Editor', 'Event Manager'] },
  { name: 'Design', titles: ['Product Designer', 'Researcher'] },
  { name: 'Finance', titles: ['Controller', 'Accountant', 'Buyer'] },
  { name: 'People', titles: ['Recruiter', 'Payroll Specialist'] },
  { name: 'Production', titles: ['Shift Leader', 'Technician', 'Quality Inspector', 'Planner'] },
] as const;

/**
 * Each city of the cast is among these, while Zürich and Milan occur here only. Without "as const"
 * this is a plain string[], so an importer that sorts or changes it in place does so for all
 * others.
 */
export const locations = ['Berlin', 'London', 'Lisbon', 'Lyon', 'Prague', 'Gothenburg', 'Zürich', 'Milan'];

/**
 * Any run of whitespace separates two names, so line breaks and indentation add no entries. A
 * blank next to either backtick would add an empty name, as split keeps the empty piece at the
 * edge. None of the cast's first names is repeated here, so a Bob or an Ann from this module is
 * the one in the cast. The order isn't strictly alphabetical: Jana stands before Jan.
 */
export const firstNames =
  `Ada Adam Agnes Aisha Alba Alexander Alice Amelie Amir Anders Andrea Anna Antonio Arthur Astrid Aurora
  Beatriz Ben Birgit Boris Bruno Camille Carlos Cecilia Chiara Chloé Christian Clara Claudia Daniel David
  Diana Diego Dina Dominik Edith Eduardo Elena Elias Elif Elisa Emil Emma Erik Esther Eva Fabian Fatima Felix
  Finn Florence Frank Freya Gabriel Georg Giulia Greta Gustav Hanna Hassan Heidi Helena Henrik Ida Igor Ines
  Ingrid Isaac Isabel Ivan Jakob Jana Jan Javier Jean Jing Joana Johan José Julia Karim Karin Karl Katarina
  Klaus Laila Lars Laura Leo Li Liam Linda Linus Lorenzo Louise Luca Lucia Luis Łukasz Magda Maja Malik Manuel
  Marco Maria Marie Mark Marta Martin Mateo Matilda Max Maya Mei Mia Michael Mila Mira Mohamed Monika Nadia
  Naomi Nicolas Nina Nora Noah Olga Oliver Olivia Omar Oscar Paolo Patricia Paul Paula Pedro Peter Petra
  Philipp Pia Priya Rafael Rania Ravi Rebecca René Ricardo Rita Robert Rosa Ruben Ruth Sabine Salma Samuel
  Sandra Sara Sebastian Silvia Simon Sofia Søren Stefan Stella Sven Tamara Tariq Teresa Theo Thomas Tim Tina
  Tomás Ulrike Ursula Valentina Vera Viktor Vincent Walter Wei Yara Yasmin Yusuf Zoë`.split(/\s+/);

/**
 * An underscore holds a name of two words together during the split: De_Luca stays one piece and
 * comes out as "De Luca". With a string pattern, replace changes the first match only, so a name
 * of three words would keep its second underscore. No surname of the cast is repeated, but Bruno,
 * Hassan, Simon and Thomas are first names above as well, so a match on one of them doesn't tell
 * which part of a name it is.
 */
export const lastNames =
  `Abbott Acosta Adler Ahmed Alvarez Andersen Andersson Arnold Bailey Baker Bauer Becker Bennett Berger
  Bernard Bianchi Björk Blake Blanc Bos Brandt Braun Brooks Brown Bruno Burke Busch Campos Carter Castillo
  Chen Clark Colombo Conti Cooper Costa Cruz Dahl Das Davies De_Luca Diaz Dietrich Dubois Dupont Eder Edwards
  Ekström Ellis Engel Eriksen Esposito Evans Faber Farah Fernandes Ferrari Ferreira Fontana Foster Fournier
  Franke Fuchs Gallo García Garnier Gibson Girard Gomes González Graf Graham Greco Green Gruber Gupta Haas
  Hahn Hall Hansen Hartmann Hassan Hayes Heinrich Henry Hoffmann Holm Horn Huber Hughes Hussein Ibrahim Ito
  Jansen Jensen Johansson Jones Jung Kaiser Kaya Keller Kelly Khan King Klein Koch Kovač Kowalski Kraus Krüger
  Kumar Lambert Lang Larsen Lee Lefèvre Lehmann Leroy Lewis Lin Lindberg Lopes Lorenz Ludwig Lund Maier Marino
  Marques Martínez Mason Mayer Meier Mendoza Meyer Miller Moore Morales Moreau Moretti Morris Müller Murphy
  Nagy Nakamura Neumann Nguyen Nielsen Nilsson Nowak Ortega Otto Owen Palmer Park Pereira Peters Petrov Pohl
  Popescu Power Ramos Rao Reyes Ricci Richter Rivera Romano Rossi Roth Roux Russo Sanders Santos Sato Schäfer
  Schmidt Schneider Schulz Schwarz Scott Seidel Shah Sharma Silva Simon Singh Smith Sommer Sousa Stein Suzuki
  Svensson Taylor Thomas Torres Turner Vargas Vidal Vogel Walker Wang Ward Watson Weiss White Winkler Wolf
  Wood Wright Yamada Yılmaz Young Zhang Ziegler Zimmermann`
    .split(/\s+/)
    .map((name) => name.replace('_', ' '));

/**
 * The ampersand in "Castor & Lund" has to be escaped wherever the name goes into HTML or a query
 * string. Lund is also a surname above, so a search for it can match both a partner and a person.
 */
export const partners = ['Aldermoor Logistics', 'Brightwater Hotels', 'Castor & Lund', 'Fennel Kitchens'];
