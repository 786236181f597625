// Whether a few words are English. The rules know no other language: of a line in German or Spanish they can say nothing.
import { isLatin, plainText } from './words.ts'

/** The words of everyday notes. */
const COMMON = new Set(
  `a about above across act add after again against age ago air all almost alone along already also always am among an and animal another
  answer any anyone anything apart apartment app apple are area arm around arrive art article as ask at aunt autumn away baby back bad bag
  ball band bank bar basket bath bathroom battery be beach beans bear beautiful because bed bedroom been beer before begin behind being
  below best better between big bike bill bird birthday bit black blanket blue board boat body bone book boots both bottle bottom bowl box
  boy branch bread break breakfast bridge bright bring broken brother brown brush budget build building bus business busy but butter
  button buy by cabin cake calendar call came camera camp can candle car card care carpet case cash cat catch cause center centre chair
  change cheap check cheese chicken child children chocolate choice christmas church circle city class clean clear client climb clock
  close clothes cloud coat code coffee cold color colour come common company computer cook cookie cool copy corner cost couch could
  country couple course court cousin cover cream cross cup curtain cut dad dance dark date daughter day dead deal dear decide deck deep
  desk did different dinner dirty dish do doctor does dog done door double down draft draw drawer dream dress drink drive drop dry during
  dust each ear early east easy eat egg eight either electric email empty end engine english enough evening ever every everyone everything
  example extra eye face fact fall family far farm fast father favorite favourite feed feel feet few field fifth figure file fill film
  final find fine finger finish fire first fish fit five fix flat flight floor flower fly food foot for forest form four free fresh friday
  friend from front fruit full fun funny furniture game garage garden gas gate gave get gift girl give glad glass gloves go goal gold gone
  good got grandma grandpa grass great green grey ground group grow guest guitar gym had hair half hall hand happy hard has hat have he
  head health hear heart heat heavy help her here hers hi hide high hill him his hit hold holiday home hope horse hospital hot hotel hour
  house how huge human hundred husband i ice idea if image important in inside interesting into invoice is island it its jacket job juice
  jump just keep key kid kind king kitchen knee knife know lake lamp land language laptop large last late laugh laundry law leaf learn
  leave left leg lemon lesson let letter level library lid life light like line lion list listen little live living local lock long look
  lost lot love low luck lunch machine made magazine mail main make man many map mark market matter may maybe me meal mean meat meeting
  men menu message metal middle might mile milk mind mine minute mirror miss mom monday money month moon more morning most mother mountain
  mouse mouth move movie much mum museum music must my name narrow nature near neck need neighbor neighbour never new news next nice night
  nine no nobody noise none noon north nose not note notes nothing now number nurse of off offer office offsite often oh oil old on once
  one onion only open option or orange order other our out outside oven over own page paint pair pan paper parcel parent park part party
  pass past pasta path pay pen pencil people pepper perhaps person phone photo piano pick picture pie piece pink pipe pizza place plan
  plane plant plastic plate play please plus pocket point police pool poor possible post pot potato present pretty price print printer
  problem project proper public pull purple push put question quick quiet quite rain ran random read ready real really reason recipe red
  remember rent report rest restaurant rice rich ride right ring river road roast rock roof room rope round row rug rule run sad safe said
  salad salt same sand sat saturday save saw say school science sea second secret see seed seem seen self sell send sentence service set
  seven several shade shall shape share sharp she sheet shelf ship shirt shoe shop short should shoulder show shower side sign silver
  simple since sing sister sit six size skin sky sleep slow small smart smell smile snow so soap sock sofa soft some someone something son
  song soon sorry sort soup south space speak special spoon sport spring square stairs stand star start station stay steel still stone
  stop store storm story street strong student study style such sugar suit summer sun sunday supper sure surprise sweet swim table take
  talk tall tax tea teach teacher team teeth tell ten tent test than thank that the their them then there these they thick thin thing
  think third this those though thought thousand three through throw thursday ticket tie tiny tire tired title to today together toilet
  told tomato tomorrow tonight too took tool tooth top touch towel tower town toy train trash travel tree trip truck true try tuesday turn
  two type uncle under until up upon us use usual vacation vegetable very view village visit voice wait walk wall want warm was wash watch
  water way we wear weather wednesday week weekend weight well went were west wet what wheel when where which while white who whole whose
  why wide wife will win wind window wine winter wish with without woman women wood wool word work world would write wrong yard year
  yellow yes yesterday yet you young your zoo`.split(/\s+/),
)
/**
 * The match that starts furthest left wins, so the longest fitting ending is cut, whatever its
 * place in the list. "cities" loses "ies" and leaves "cit", although "es" and "s" come earlier
 * here and would fit as well. One ending is cut and no more, and a word without any of them stays
 * as it is.
 */
const ENDINGS = /(?:'s|es|s|ed|d|ing|ly|er|r|est|y|ies)$/

/**
 * Expects a word in lower case without punctuation at its ends, because the entries of COMMON are
 * written that way; readsAsEnglish prepares its words so. A new word needs its base form in
 * COMMON, and its regular forms then follow from the stem.
 */
const isCommon = (word: string): boolean => {
  // The stem is tried as it is, with "e", with "y" and with a doubled last letter made single.
  // "cities" gives "cit" and is found as "city"; "used" gives "us" and is found as "use".
  // Candidates of one or two letters don't count, or foreign words would pass too easily: Spanish
  // "mes" shrinks to "m", and "me" and "my" are both in COMMON. The whole word is looked up
  // without that limit, so "me" itself is known.
  const stem = word.replace(ENDINGS, '')
  // "Running", "making", "bigger".
  return COMMON.has(word) || [stem, `${stem}e`, `${stem}y`, stem.replace(/(.)\1$/, '$1')].some((one) => one.length > 2 && COMMON.has(one))
}

/** More than half of the words have to be known. Names, numbers and addresses say nothing about the language. */
export function readsAsEnglish(text: string): boolean {
  // False means "cannot be judged" as much as "another language". Both callers take the careful
  // way then: guessIntent proposes to_do instead of to_remember, and classifyByRules doesn't call
  // the text a short fragment.
  if (!isLatin(text)) return false
  // The case of the letters is looked at before the words are lowered, since it marks the names. A
  // capital at the very first word says nothing, so that word stays, unless it is written in
  // capitals throughout. Then signs are cut from both ends, "(milk," becoming "milk", and what had
  // no letters at all is dropped as empty. Of "Milch und Brot kaufen" this leaves "milch", "und"
  // and "kaufen"; "Brot" goes as if it were a name.
  const words = plainText(text)
    .split(/\s+/)
    .filter((word, at) => !/\d|[/@:]|^\p{Lu}{2,}$/u.test(word) && !(at > 0 && /^\p{Lu}/u.test(word)))
    .map((word) => word.toLowerCase().replace(/^[^\p{L}]+|[^\p{L}]+$/gu, ''))
    .filter(Boolean)
  // With no word left there is nothing against English, so a text of numbers, names or capitals
  // passes: "CALL THE LANDLORD TODAY!!!" leaves an empty list. Otherwise exactly half is too
  // little. "Waiting on the plumber" knows three of its four words, and 6 > 4 passes; with two of
  // four, 4 > 4 would not. A word that stands twice counts twice.
  return words.length === 0 || words.filter(isCommon).length * 2 > words.length
}
